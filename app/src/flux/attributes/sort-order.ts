/*
 * Renders an attribute and a direction, descending when left out, as a term for ORDER BY.
 */
import type { ModelClass } from '../models/model';
import type { Attribute } from './attribute';

/** One term of a query's order. */
export class SortOrder {
  constructor(
    readonly attr: Attribute,
    readonly direction: 'ASC' | 'DESC' = 'DESC',
  ) {}

  orderBySQL(klass: ModelClass): string {
    // NOCASE folds the letters A to Z, so 'É' and 'é' still sort apart.
    const collation = this.attr.applyCaseInsensitivity ? 'COLLATE NOCASE' : '';
    return `\`${klass.name}\`.\`${this.attr.tableColumn}\` ${collation} ${this.direction}`;
  }

  attribute(): Attribute {
    return this.attr;
  }
}

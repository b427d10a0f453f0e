/*
 * Keeps a boolean in an INTEGER column and reads it back from JSON or from a row, each by its own
 * rule.
 */
import { Attribute } from './attribute';
import { Matcher } from './matcher';

export class AttributeBoolean extends Attribute<boolean> {
  toJSON(value: unknown): unknown {
    return value;
  }

  fromJSON(json: unknown): boolean {
    // Numbers from 1 up count as true, also as text: '2' is true, 0.5 and null are false.
    return json === true || json === 'true' || Number(json) >= 1;
  }

  override fromColumn(columnValue: unknown): boolean {
    return Number(columnValue) >= 1;
  }

  override columnSQL(): string {
    return `${this.tableColumn} INTEGER DEFAULT 0`;
  }

  /** Compares with 0, so that every non-zero column value counts as true. */
  override equal(value: boolean | null): Matcher {
    this._assertPresentAndQueryable('equal', value);
    return new Matcher(this, value ? '!=' : '=', 0);
  }
}

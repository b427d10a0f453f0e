import type { ModelClass } from '../models/model';
import { Attribute, type AttributeOptions, type ItemClass } from './attribute';
import { jsonFormOf } from './json-form';
import { Matcher } from './matcher';

export interface CollectionOptions<Item> extends AttributeOptions {
  /** The items' class; none for lists of ids and other plain values. */
  readonly itemClass?: ItemClass<Item>;
  /** The field of an item that the join table's `value` column holds. */
  readonly joinOnField?: string;
  /** Members of the owner that the join table repeats, so that it can answer a page of a list alone. */
  readonly joinQueryableBy?: readonly string[];
  readonly joinTableName?: string;
}

/** A list of models or plain values. Queries reach it through a join table with a row per item. */
export class AttributeCollection<Item = unknown> extends Attribute<Item[]> {
  readonly itemClass?: ItemClass<Item>;
  readonly joinOnField?: string;
  readonly joinQueryableBy: readonly string[];
  readonly joinTableName?: string;

  constructor(options: CollectionOptions<Item>) {
    super(options);
    this.itemClass = options.itemClass;
    this.joinOnField = options.joinOnField;
    this.joinQueryableBy = options.joinQueryableBy ?? [];
    this.joinTableName = options.joinTableName;
  }

  toJSON(values: unknown): unknown[] {
    if (values === null) return [];
    if (!Array.isArray(values)) {
      throw new Error(`AttributeCollection::toJSON: ${this.modelKey} is not an array.`);
    }
    return values.map(item => {
      if (this.itemClass && !(item instanceof this.itemClass)) {
        throw new Error(
          `AttributeCollection::toJSON: Value \`${item}\` in ${this.modelKey} is not an ${this.itemClass.name}`,
        );
      }
      return jsonFormOf(item);
    });
  }

  fromJSON(json: unknown): Item[] {
    if (!Array.isArray(json)) return [];
    const { itemClass } = this;
    if (!itemClass) return [...json];
    return json.map(item => (!item || item instanceof itemClass ? item : new itemClass(item)));
  }

  /** Whether there is a join table: lists of ids that only tasks carry have none. */
  hasJoinTable(): boolean {
    return Boolean(this.joinTableName || this.itemClass);
  }

  tableNameForJoinAgainst(owner: ModelClass): string {
    return this.joinTableName || `${owner.name}${this.itemClass?.name}`;
  }

  contains(value: Item | string): Matcher {
    this._assertPresentAndQueryable('contains', value);
    return new Matcher(this, 'contains', value);
  }

  containsAny(ids: readonly string[]): Matcher {
    this._assertPresentAndQueryable('containsAny', ids);
    return new Matcher(this, 'containsAny', ids);
  }
}

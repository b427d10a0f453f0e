import { Matcher } from './matcher';
import { SortOrder } from './sort-order';

export interface AttributeOptions {
  /** The member's name on the model, and the attribute's key in the class's table. */
  readonly modelKey: string;
  /** The key in the JSON form; the model key when missing. */
  readonly jsonKey?: string;
  /** Whether queries can ask for it: then it has a column or a join table. */
  readonly queryable?: boolean;
}

export interface ColumnAttributeOptions extends AttributeOptions {
  /** Queries read the value from its column instead of the JSON. */
  readonly loadFromColumn?: boolean;
}

/**
 * One stored member of a model: its names, its forms in JSON and in the database, and the
 * conditions and orders that queries build on it. `Value` is the member's type.
 */
export abstract class Attribute<Value = unknown> {
  readonly modelKey: string;
  readonly jsonKey: string;
  readonly tableColumn: string;
  readonly queryable: boolean;
  readonly loadFromColumn: boolean;
  /** Whether sorting passes over the difference between "a" and "A". */
  readonly applyCaseInsensitivity: boolean = false;

  constructor({ modelKey, jsonKey, queryable, loadFromColumn }: ColumnAttributeOptions) {
    if (loadFromColumn && !queryable) throw new Error('loadFromColumn requires queryable');
    this.modelKey = modelKey;
    this.jsonKey = jsonKey || modelKey;
    this.tableColumn = modelKey;
    this.queryable = queryable ?? false;
    this.loadFromColumn = loadFromColumn ?? false;
  }

  /** The value's JSON form. Never asked for a member that is absent. */
  abstract toJSON(value: unknown): unknown;

  /** The member for a JSON value. Never asked for a key that is missing. */
  abstract fromJSON(json: unknown): Value;

  fromColumn(columnValue: unknown): Value {
    return this.fromJSON(columnValue);
  }

  /** The declaration of its column; null for what lives in a table of its own or in the JSON only. */
  columnSQL(): string | null {
    return null;
  }

  needsColumn(): boolean {
    return this.queryable && this.columnSQL() !== null && this.jsonKey !== 'id';
  }

  equal(value: Value | null): Matcher {
    this._assertPresentAndQueryable('equal', value);
    return new Matcher(this, '=', value);
  }

  not(value: Value | null): Matcher {
    this._assertPresentAndQueryable('not', value);
    return new Matcher(this, '!=', value);
  }

  in(values: readonly Value[]): Matcher {
    this.assertList(values);
    return values.length === 1
      ? new Matcher(this, '=', values[0])
      : new Matcher(this, 'in', values);
  }

  notIn(values: readonly Value[]): Matcher {
    this.assertList(values);
    return values.length === 1
      ? new Matcher(this, '!=', values[0])
      : new Matcher(this, 'not in', values);
  }

  descending(): SortOrder {
    return new SortOrder(this, 'DESC');
  }

  ascending(): SortOrder {
    return new SortOrder(this, 'ASC');
  }

  _assertPresentAndQueryable(operation: string, value: unknown): void {
    const place = `Attribute::${operation} (${this.modelKey})`;
    if (value === undefined) throw new Error(`${place} - you must provide a value`);
    if (!this.queryable) throw new Error(`${place} - this field cannot be queried against`);
  }

  private assertList(values: readonly Value[]): void {
    this._assertPresentAndQueryable('in', values);
    if (!Array.isArray(values)) {
      throw new Error('Attribute.in: you must pass an array of values.');
    }
    if (values.length === 0) {
      console.warn(
        `Attribute::in (${this.modelKey}) called with an empty set. You should avoid this useless query!`,
      );
    }
  }
}

/** A class's stored members, in the order of their JSON keys and columns. */
export type AttributeTable = { readonly [modelKey: string]: Attribute };

/** The members that an attribute table gives to the objects of its class. */
export type MembersOf<Table extends AttributeTable> = {
  -readonly [Key in keyof Table]: Table[Key] extends Attribute<infer Value> ? Value : never;
};

/** The class of an attribute's items or nested model. */
export interface ItemClass<Item> {
  new (data?: object): Item;
  readonly name: string;
}

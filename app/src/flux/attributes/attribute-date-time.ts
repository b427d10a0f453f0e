import { QuantityAttribute } from './ordered-attribute';

/** A point in time: a date in memory, seconds since 1970 in JSON and in the database. */
export class AttributeDateTime<Value extends Date | null = Date> extends QuantityAttribute<Value> {
  toJSON(value: unknown): number | null {
    if (!value) return null;
    if (!(value instanceof Date)) {
      throw new Error(
        `Attempting to toJSON AttributeDateTime which is not a date: ${this.modelKey} = ${value}`,
      );
    }
    return value.getTime() / 1000;
  }

  fromJSON(json: unknown): Value {
    if (json === null || json instanceof Date) return json as Value;
    return new Date(Number(json) * 1000) as Value;
  }

  override columnSQL(): string {
    return `${this.tableColumn} INTEGER`;
  }
}

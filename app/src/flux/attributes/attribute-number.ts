/*
 * Reads and declares numeric members; the comparisons come from the base classes.
 */
import { QuantityAttribute } from './ordered-attribute';

export class AttributeNumber<
  Value extends number | null = number,
> extends QuantityAttribute<Value> {
  toJSON(value: unknown): unknown {
    return value;
  }

  fromJSON(json: unknown): Value {
    const number = Number(json);
    // Text such as 'abc' becomes null, but null itself passes through Number() and becomes 0.
    return (Number.isNaN(number) ? null : number) as Value;
  }

  override columnSQL(): string {
    return `${this.tableColumn} INTEGER`;
  }
}

/*
 * Reads and declares text members, and adds two text searches to the range comparisons.
 */
import { Matcher } from './matcher';
import { OrderedAttribute } from './ordered-attribute';

export class AttributeString<Value extends string | null = string> extends OrderedAttribute<Value> {
  override readonly applyCaseInsensitivity: boolean = true;

  toJSON(value: unknown): unknown {
    return value;
  }

  fromJSON(json: unknown): Value {
    // False counts as absent, like null, but 0 becomes '0'.
    return (json === null || json === false ? null : String(json)) as Value;
  }

  override columnSQL(): string {
    return `${this.tableColumn} TEXT`;
  }

  startsWith(value: string): Matcher {
    return new Matcher(this, 'startsWith', value);
  }

  like(value: string): Matcher {
    // Throws here, before a matcher exists, if the value is undefined or the attribute not
    // queryable.
    this._assertPresentAndQueryable('like', value);
    return new Matcher(this, 'like', value);
  }
}

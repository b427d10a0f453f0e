/*
 * Turns a nested value into its JSON form and back, taking the class from the attribute or, where
 * it has none, from the `__cls` of the JSON.
 */
import { convertToModel, type ModelJSON } from '../models/utils/model-json';
import { Attribute, type AttributeOptions, type ItemClass } from './attribute';
import { jsonFormOf } from './json-form';

export interface ObjectOptions<Value> extends AttributeOptions {
  readonly itemClass?: ItemClass<NonNullable<Value>>;
}

/** A nested model or a plain JSON value. */
export class AttributeObject<Value = unknown> extends Attribute<Value> {
  readonly itemClass?: ItemClass<NonNullable<Value>>;

  constructor(options: ObjectOptions<Value>) {
    super(options);
    this.itemClass = options.itemClass;
  }

  toJSON(value: unknown): unknown {
    return jsonFormOf(value);
  }

  fromJSON(json: unknown): Value {
    // Besides null this lets 0, false and the empty text through unchanged, even with an item
    // class.
    if (!json) return json as Value;
    if (this.itemClass) {
      // An instance is handed back as the same object, not copied.
      return json instanceof this.itemClass ? (json as Value) : new this.itemClass(json as object);
    }
    return ((json as ModelJSON).__cls ? convertToModel(json as ModelJSON) : json) as Value;
  }
}

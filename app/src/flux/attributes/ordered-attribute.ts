/*
 * Adds range conditions to attributes whose values have an order. A method first checks the value
 * and the attribute, then returns a matcher that holds both with the comparator; nothing is
 * queried yet. The short names call the long ones, so gt(undefined) reports an error for
 * `greaterThan`.
 */
import { Attribute } from './attribute';
import { Matcher } from './matcher';

/** An attribute whose values lie before or after each other. */
export abstract class OrderedAttribute<Value> extends Attribute<Value> {
  /**
   * Null passes the check, as undefined alone counts as missing. It renders as `> null`, which
   * holds for no row in SQL.
   */
  greaterThan(value: Value | null): Matcher {
    this._assertPresentAndQueryable('greaterThan', value);
    return new Matcher(this, '>', value);
  }

  lessThan(value: Value | null): Matcher {
    this._assertPresentAndQueryable('lessThan', value);
    return new Matcher(this, '<', value);
  }

  greaterThanOrEqualTo(value: Value | null): Matcher {
    this._assertPresentAndQueryable('greaterThanOrEqualTo', value);
    return new Matcher(this, '>=', value);
  }

  lessThanOrEqualTo(value: Value | null): Matcher {
    this._assertPresentAndQueryable('lessThanOrEqualTo', value);
    return new Matcher(this, '<=', value);
  }
}

/** Numbers and dates: the same comparisons, also under short names. */
export abstract class QuantityAttribute<Value> extends OrderedAttribute<Value> {
  gt(value: Value | null): Matcher {
    return this.greaterThan(value);
  }

  lt(value: Value | null): Matcher {
    return this.lessThan(value);
  }

  gte(value: Value | null): Matcher {
    return this.greaterThanOrEqualTo(value);
  }

  lte(value: Value | null): Matcher {
    return this.lessThanOrEqualTo(value);
  }
}

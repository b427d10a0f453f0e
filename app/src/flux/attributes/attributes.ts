/*
 * Gathers the attribute kinds, the matchers and the sort order in one object, so that a table of
 * attributes needs a single import. The functions create attributes from their options, while the
 * entries after them are the classes themselves.
 */
import type { ColumnAttributeOptions } from './attribute';
import { AttributeBoolean } from './attribute-boolean';
import { AttributeCollection, type CollectionOptions } from './attribute-collection';
import { AttributeDateTime } from './attribute-date-time';
import { AttributeJoinedData, type JoinedDataOptions } from './attribute-joined-data';
import { AttributeNumber } from './attribute-number';
import { AttributeObject, type ObjectOptions } from './attribute-object';
import { AttributeString } from './attribute-string';
import { AndCompositeMatcher, Matcher, OrCompositeMatcher } from './matcher';
import { SortOrder } from './sort-order';

/**
 * What attribute tables are written with:
 *
 *     unread: Attributes.Boolean({ modelKey: 'unread', queryable: true }),
 *     authedAt: Attributes.DateTime<Date | null>({ modelKey: 'authedAt' }),
 *
 * The type parameter is the member's type, where it differs from the usual one.
 */
export const Attributes = {
  // The type parameter exists for the compiler alone: with or without `<number | null>` the same
  // kind of object is created. The constructor throws if loadFromColumn is set without queryable.
  Number: <Value extends number | null = number>(options: ColumnAttributeOptions) =>
    new AttributeNumber<Value>(options),
  String: <Value extends string | null = string>(options: ColumnAttributeOptions) =>
    new AttributeString<Value>(options),
  Boolean: (options: ColumnAttributeOptions) => new AttributeBoolean(options),
  DateTime: <Value extends Date | null = Date>(options: ColumnAttributeOptions) =>
    new AttributeDateTime<Value>(options),
  // Item falls back to string, which fits a list of ids.
  Collection: <Item = string>(options: CollectionOptions<Item>) =>
    new AttributeCollection<Item>(options),
  JoinedData: (options: JoinedDataOptions) => new AttributeJoinedData(options),
  // ObjectOptions has no loadFromColumn, so a nested value cannot be declared as read from a
  // column.
  Obj: <Value = unknown>(options: ObjectOptions<Value>) => new AttributeObject<Value>(options),

  AttributeNumber,
  AttributeString,
  AttributeBoolean,
  AttributeDateTime,
  AttributeCollection,
  AttributeJoinedData,
  AttributeObject,
  Matcher,
  OrCompositeMatcher,
  AndCompositeMatcher,
  SortOrder,
};

/*
 * Defines the calendar model through a table of attributes, with no behaviour beyond that of its
 * base class.
 */
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Model } from './model';

/**
 * In JSON, readOnly goes by the key read_only.
 */
const attributes = {
  ...Model.attributes,
  name: Attributes.String({ modelKey: 'name' }),
  description: Attributes.String<string | null>({ modelKey: 'description' }),
  readOnly: Attributes.Boolean({ modelKey: 'readOnly', jsonKey: 'read_only' }),
  /** A colleague shares it with the person. */
  isOthers: Attributes.Boolean({ modelKey: 'isOthers' }),
  color: Attributes.String<string | null>({ modelKey: 'color' }),
  order: Attributes.Number({ modelKey: 'order' }),
  path: Attributes.String({ modelKey: 'path' }),
};

/**
 * Merges with the class of the same name, which gives its instances typed attributes without
 * declaring fields.
 */
export interface Calendar extends MembersOf<typeof attributes> {}

/** A calendar of an account. */
export class Calendar extends Model {
  static override attributes = attributes;
}

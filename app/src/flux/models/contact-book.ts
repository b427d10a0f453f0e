import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Model } from './model';
import type { SortOrder } from '../attributes/sort-order';

const attributes = {
  ...Model.attributes,
  readonly: Attributes.String<string | null>({ modelKey: 'readonly' }),
  source: Attributes.String<string | null>({ modelKey: 'source' }),
};

export interface ContactBook extends MembersOf<typeof attributes> {}

/** An address book that the sync engine keeps in step with a server. */
export class ContactBook extends Model {
  static override attributes = attributes;

  static override naturalSortOrder(): SortOrder {
    return attributes.id.ascending();
  }
}

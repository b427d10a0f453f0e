import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import type { SortOrder } from '../attributes/sort-order';
import { Model } from './model';

const attributes = {
  ...Model.attributes,
  name: Attributes.String({ modelKey: 'name' }),
};

export interface ContactGroup extends MembersOf<typeof attributes> {}

/** Which contacts belong to it stands on the contacts, not here. */
export class ContactGroup extends Model {
  static override attributes = attributes;

  static override naturalSortOrder(): SortOrder {
    return attributes.id.ascending();
  }
}

import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Model } from './model';

const attributes = {
  ...Model.attributes,
  type: Attributes.String({ modelKey: 'type', queryable: true }),
  error: Attributes.Obj({ modelKey: 'error' }),
  props: Attributes.Obj({ modelKey: 'props' }),
  responseJSON: Attributes.Obj({ modelKey: 'responseJSON', jsonKey: 'response_json' }),
  status: Attributes.String({ modelKey: 'status' }),
};

export interface ProviderSyncbackRequest extends MembersOf<typeof attributes> {}

/** A change on its way back to the mail provider. No view shows it. */
export class ProviderSyncbackRequest extends Model {
  static override attributes = attributes;
}

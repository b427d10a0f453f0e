import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { ContactGroup } from '../models/contact-group';
import { tellOfRefusal } from './refusal';
import { Task, type TaskError } from './task';

const attributes = {
  ...Task.attributes,
  group: Attributes.Obj<ContactGroup>({ modelKey: 'group', itemClass: ContactGroup }),
  previousName: Attributes.String({ modelKey: 'previousName' }),
};

export interface SyncbackContactGroupTask extends MembersOf<typeof attributes> {}

/** Makes a group of contacts, or renames it. */
export class SyncbackContactGroupTask extends Task {
  static override attributes = attributes;

  static forCreating(accountId: string, name: string): SyncbackContactGroupTask {
    return new SyncbackContactGroupTask({ group: new ContactGroup({ name }), accountId });
  }

  static forRenaming(former: ContactGroup, name: string): SyncbackContactGroupTask {
    const { accountId, name: previousName } = former;
    const group = Object.assign(former.clone(), { name });
    return new SyncbackContactGroupTask({ group, previousName, accountId });
  }

  override createUndoTask(): SyncbackContactGroupTask {
    return SyncbackContactGroupTask.forRenaming(this.group, this.previousName);
  }

  override onError(error: TaskError): void {
    tellOfRefusal(localized('The group could not be changed'), error);
  }
}

import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { ContactGroup } from '../models/contact-group';
import { tellOfRefusal } from './refusal';
import { SyncbackContactGroupTask } from './syncback-contactgroup-task';
import { Task, type TaskError } from './task';

const attributes = {
  ...Task.attributes,
  group: Attributes.Obj<ContactGroup>({ modelKey: 'group', itemClass: ContactGroup }),
};

export interface DestroyContactGroupTask extends MembersOf<typeof attributes> {}

/** Deletes a group; its contacts stay. */
export class DestroyContactGroupTask extends Task {
  static override attributes = attributes;

  static forRemoving(group: ContactGroup): DestroyContactGroupTask {
    return new DestroyContactGroupTask({ group, accountId: group.accountId });
  }

  /** A new group of that name, without the members. */
  override createUndoTask(): SyncbackContactGroupTask {
    return SyncbackContactGroupTask.forCreating(this.group.accountId, this.group.name);
  }

  override onError(error: TaskError): void {
    tellOfRefusal(localized('The group could not be changed'), error);
  }
}

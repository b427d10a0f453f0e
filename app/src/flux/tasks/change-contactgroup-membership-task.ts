/*
 * Describes adding contacts to a contact group or removing them from it, as a task that can be
 * turned around. `forMoving` checks that everything belongs to one account before it builds the
 * task, and the undo goes through the same check.
 */
import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Contact } from '../models/contact';
import { ContactGroup } from '../models/contact-group';
import { tellOfRefusal } from './refusal';
import { Task, type TaskError } from './task';

const attributes = {
  ...Task.attributes,
  group: Attributes.Obj<ContactGroup>({ modelKey: 'group', itemClass: ContactGroup }),
  contacts: Attributes.Collection({ modelKey: 'contacts', itemClass: Contact }),
  /** "add" or "remove". */
  direction: Attributes.String({ modelKey: 'direction' }),
};

interface Move {
  /** At least one, all of the group's account. */
  readonly contacts: readonly Contact[];
  readonly group: ContactGroup;
  readonly direction: 'add' | 'remove';
}

/**
 * Merges with the class of the same name, which gets its typed fields from `attributes` without
 * declaring them again.
 */
export interface ChangeContactGroupMembershipTask extends MembersOf<typeof attributes> {}

/** Puts contacts into a group, or takes them out of it. */
export class ChangeContactGroupMembershipTask extends Task {
  static override attributes = attributes;

  /**
   * The first contact sets the account for the whole task. An empty list therefore fails here with
   * a TypeError, before either check runs.
   */
  static forMoving({ contacts, group, direction }: Move): ChangeContactGroupMembershipTask {
    const { accountId } = contacts[0]!;
    if (contacts.some(contact => contact.accountId !== accountId)) {
      throw new Error('ChangeContactGroupMembershipTask: all contacts must be in the same account');
    }
    if (group.accountId !== accountId) {
      throw new Error('ChangeContactGroupMembershipTask: group must be in the same account');
    }
    return new ChangeContactGroupMembershipTask({ contacts, group, direction, accountId });
  }

  override description(): string {
    const { contacts, group, direction } = this;
    return direction === 'add'
      ? localized('Added %@ to %@', contacts.length, group.name)
      : localized('Removed %@ from %@', contacts.length, group.name);
  }

  /**
   * Swaps the direction and keeps contacts and group: adding 3 contacts is undone by removing the
   * same 3. It doesn't look at `isUndo`, so an undo can be turned around as well.
   */
  override createUndoTask(): ChangeContactGroupMembershipTask {
    const { contacts, group } = this;
    const direction = this.direction === 'remove' ? 'add' : 'remove';
    return ChangeContactGroupMembershipTask.forMoving({ contacts, group, direction });
  }

  override onError(error: TaskError): void {
    tellOfRefusal(localized('The group could not be changed'), error);
  }
}

import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Contact } from '../models/contact';
import { tellOfRefusal } from './refusal';
import { Task, type TaskError } from './task';

const attributes = {
  ...Task.attributes,
  contacts: Attributes.Collection({ modelKey: 'contacts', itemClass: Contact }),
};

export interface DestroyContactTask extends MembersOf<typeof attributes> {}

/** Deletes contacts of one account. */
export class DestroyContactTask extends Task {
  static override attributes = attributes;

  static forRemoving({ contacts }: { readonly contacts: readonly Contact[] }): DestroyContactTask {
    return new DestroyContactTask({ contacts, accountId: contacts[0]?.accountId });
  }

  /** The engine has kept their cards. */
  override get canBeUndone(): boolean {
    return this.contacts.every(({ source }) => source !== 'gpeople');
  }

  override createUndoTask(): this {
    const task = this.createIdenticalTask();
    task.isUndo = true;
    return task;
  }

  override description(): string {
    return this.contacts.length === 1
      ? localized('Removed 1 contact')
      : localized('Removed %@ contacts', this.contacts.length);
  }

  override onError(error: TaskError): void {
    const title = this.isUndo
      ? localized('The contact could not be saved')
      : localized('The contacts could not be deleted');
    tellOfRefusal(title, error);
  }
}

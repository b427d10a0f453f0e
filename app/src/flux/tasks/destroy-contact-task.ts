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

  override description(): string {
    return localized('Removed %@ contacts', this.contacts.length);
  }

  override onError(error: TaskError): void {
    tellOfRefusal(localized('The contacts could not be deleted'), error);
  }
}

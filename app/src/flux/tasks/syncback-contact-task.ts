import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Contact } from '../models/contact';
import { tellOfRefusal } from './refusal';
import { Task, type TaskError } from './task';

const attributes = {
  ...Task.attributes,
  contact: Attributes.Obj<Contact>({ modelKey: 'contact', itemClass: Contact }),
  /** The card from which the change was made. What others have added to it since stays. */
  base: Attributes.String<string | null>({ modelKey: 'base' }),
};

export interface SyncbackContactTask extends MembersOf<typeof attributes> {}

/** Saves an entry of the address book. */
export class SyncbackContactTask extends Task {
  static override attributes = attributes;

  static forCreating({
    contact: values,
    accountId,
  }: {
    readonly contact: Partial<Contact>;
    readonly accountId: string;
  }): SyncbackContactTask {
    const contact = new Contact(values);
    contact.accountId ||= accountId;
    return new SyncbackContactTask({ contact, accountId });
  }

  static forUpdating({
    contact,
    base,
  }: {
    readonly contact: Contact;
    readonly base?: string;
  }): SyncbackContactTask {
    return new SyncbackContactTask({ contact, base, accountId: contact.accountId });
  }

  override onError(error: TaskError): void {
    const { name, email } = this.contact;
    tellOfRefusal(localized('The contact could not be saved'), error, name || email);
  }
}

import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Contact } from '../models/contact';
import { tellOfRefusal } from './refusal';
import { Task, type TaskError } from './task';

const attributes = {
  ...Task.attributes,
  contact: Attributes.Obj<Contact>({ modelKey: 'contact', itemClass: Contact }),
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

  static forUpdating({ contact }: { readonly contact: Contact }): SyncbackContactTask {
    return new SyncbackContactTask({ contact, accountId: contact.accountId });
  }

  override onError(error: TaskError): void {
    tellOfRefusal(localized('The contact could not be saved'), error);
  }
}

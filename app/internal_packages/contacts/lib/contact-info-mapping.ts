import { Utils, localized, type Contact } from 'quenby-exports';
import type { ContactFormData, ParsedContactInfo } from './contact-form-data';
import { applyToGoogle, fromGoogle } from './google-person';
import { applyToVCF, fromVCF } from './vcf-form';
import { nameOfText } from './vcf-helpers';

/** The contact as people read and edit it. One that cannot be read shows its name and address. */
export function parse(contact: Contact): ParsedContactInfo {
  const { info } = contact;
  if (!info || Object.keys(info).length === 0) return fromContact(contact);
  try {
    return 'vcf' in info ? fromVCF(info as { vcf: string }) : fromGoogle(info);
  } catch (error) {
    console.warn(`Parsing of contact ${contact.email} failed: ${error}`);
    return fromContact(contact);
  }
}

/** A copy of the contact with what differs in the edited form. */
export function apply(contact: Contact, edited: ContactFormData): Contact {
  const unedited: Record<string, unknown> = { ...parse(contact).data };
  const changes: ContactFormData = Object.fromEntries(
    Object.entries(edited).filter(([field, value]) => !Utils.isEqual(value, unedited[field])),
  );
  const copy = contact.clone();
  if (!contact.info) return copy;
  copy.info = Utils.deepClone(contact.info);
  try {
    if ('vcf' in contact.info) applyToVCF(copy, changes);
    else applyToGoogle(copy, changes);
  } catch (error) {
    console.warn(`Applying changes to contact ${contact.email} failed: ${error}`);
  }
  return copy;
}

/** Somebody of whom only mail tells. */
export function fromContact({ name, email }: Pick<Contact, 'name' | 'email'>): ParsedContactInfo {
  return {
    metadata: { origin: localized('Found in Sent Mail'), readonly: true },
    data: {
      emailAddresses: [{ value: email }],
      title: '',
      company: '',
      name: nameOfText(name ?? ''),
    },
  };
}

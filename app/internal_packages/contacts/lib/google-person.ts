import type { Contact } from 'quenby-exports';
import type {
  AddressRecord,
  ContactFormData,
  NameRecord,
  ParsedContactInfo,
  ValueRecord,
} from './contact-form-data';
import { formatAddress, formatDisplayName } from './vcf-helpers';

/** A contact as Google's People API gives it. Its other fields stay as they are. */
export interface GooglePerson {
  names?: NameRecord[];
  emailAddresses?: readonly ValueRecord[];
  addresses?: readonly AddressRecord[];
  organizations?: { title?: string; name?: string; metadata?: object }[];
  biographies?: { value?: string; contentType?: string; metadata?: object }[];
  [field: string]: unknown;
}

const PRIMARY = { metadata: { primary: true } };
const NO_NAME: NameRecord = {
  displayName: '',
  givenName: '',
  familyName: '',
  honorificPrefix: '',
  honorificSuffix: '',
};

export function fromGoogle(person: GooglePerson): ParsedContactInfo {
  if (!person.names) throw new Error('fromGoogle - the person has no names');
  const [organization] = person.organizations ?? [];
  const notes = person.biographies?.[0]?.value;
  const data: ContactFormData = {
    name: person.names[0] ?? NO_NAME,
    title: organization?.title ?? '',
    company: organization?.name ?? '',
    ...(notes && { notes }),
    ...person,
  };
  return { metadata: { origin: 'Google Contacts', readonly: false }, data };
}

/** Writes the changed fields into the contact's person record. */
export function applyToGoogle(contact: Contact, changes: ContactFormData): void {
  const person = contact.info as GooglePerson | undefined;
  if (contact.source !== 'gpeople' || !person?.names) {
    throw new Error('applyToGoogle invoked with wrong contact type.');
  }
  for (const [field, value] of Object.entries(changes)) {
    const write = WRITERS[field];
    if (write) write(person, value);
    else person[field] = value;
  }
  if (changes.name) contact.name = formatDisplayName(changes.name);
  if (changes.emailAddresses) contact.email = changes.emailAddresses[0]?.value ?? '';
}

const WRITERS: Readonly<Record<string, (person: GooglePerson, value: any) => void>> = {
  name(person, changed: NameRecord) {
    const name =
      'displayName' in changed ? { ...changed, displayName: formatDisplayName(changed) } : changed;
    const [former = PRIMARY, ...others] = person.names!;
    person.names = [{ ...former, ...name }, ...others];
  },
  title(person, title: string) {
    const [former = { name: '', ...PRIMARY }, ...others] = person.organizations ?? [];
    person.organizations = [{ ...former, title }, ...others];
  },
  company(person, name: string) {
    const [former = { title: '', ...PRIMARY }, ...others] = person.organizations ?? [];
    person.organizations = [{ ...former, name }, ...others];
  },
  addresses(person, addresses: readonly AddressRecord[]) {
    person.addresses = addresses.map(each => ({ ...each, formattedValue: formatAddress(each) }));
  },
  notes(person, value: string) {
    const [former = { contentType: 'TEXT_PLAIN', ...PRIMARY }, ...others] =
      person.biographies ?? [];
    person.biographies = [{ ...former, value }, ...others];
  },
};

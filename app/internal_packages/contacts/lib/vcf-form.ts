import { ContentLines, type Contact } from 'quenby-exports';
import type {
  BirthdayRecord,
  ContactFormData,
  NameRecord,
  ParsedContactInfo,
} from './contact-form-data';
import { photoOfCard } from './photo-of-card';
import {
  addressEntries,
  entriesOf,
  formatDisplayName,
  nameOfText,
  parseBirthday,
  parseName,
  parseValueAndTypeCollection,
  partsOf,
  phoneEntries,
  removeRandomSemicolons,
  serializeBirthday,
  setArray,
  setSingle,
  textEntries,
  urlEntries,
  valueOfParts,
  type EntryForm,
} from './vcf-helpers';

type Card = ContentLines.ContentComponent;
type ContentLine = ContentLines.ContentLine;
type ChangeOf<Field extends keyof ContactFormData> = NonNullable<ContactFormData[Field]>;

const NAME_PARTS = 5;

const birthdayEntries: EntryForm<BirthdayRecord & { readonly type?: string }> = {
  read: line => ({ date: birthdayOf(line) }),
  write: ({ date }) => serializeBirthday(date),
};

/** The first card of the text, its version in front. Fails when there is none. */
export function safeParseVCard(vcf: string): Card {
  const card = ContentLines.readComponents(vcf).find(({ name }) => name === 'VCARD');
  if (!card) throw new Error('safeParseVCard - the text holds no card');
  const isVersion = ({ name }: ContentLine) => name === 'VERSION';
  const others = card.lines.filter(line => !isVersion(line));
  return { ...card, lines: [...card.lines.filter(isVersion), ...others] };
}

export function fromVCF({ vcf }: { readonly vcf: string }): ParsedContactInfo {
  const { lines } = safeParseVCard(vcf);
  const all = (name: string) => lines.filter(line => line.name === name);
  const first = (name: string) => lines.find(line => line.name === name);
  const text = (name: string) => ContentLines.plainText(first(name)?.value ?? '');
  const birthday = first('BDAY');
  const photoURL = photoOfCard(lines);
  const name = parseName(first('N'));
  const data: ContactFormData = {
    // Many programs write the full name alone.
    name: name.displayName ? name : nameOfText(text('FN').trim()),
    company: partsOf(first('ORG')?.value)[0]!,
    nicknames: parseValueAndTypeCollection(all('NICKNAME')),
    title: removeRandomSemicolons(text('TITLE')),
    phoneNumbers: entriesOf('TEL', lines, phoneEntries),
    emailAddresses: entriesOf('EMAIL', lines, textEntries),
    urls: entriesOf('URL', lines, textEntries),
    addresses: entriesOf('ADR', lines, addressEntries),
    ...(birthday && isDate(birthday) && { birthdays: [birthdayEntries.read(birthday)] }),
    ...(first('NOTE') && { notes: text('NOTE') }),
    ...(photoURL && { photoURL }),
  };
  return { metadata: { origin: 'CardDAV', readonly: false }, data };
}

/** Writes the changed fields into the contact's card. */
export function applyToVCF(contact: Contact, changes: ContactFormData): void {
  if (contact.source !== 'carddav' || contact.info?.vcf === undefined) {
    throw new Error('applyToVCF invoked with wrong contact type.');
  }
  const card = safeParseVCard(contact.info.vcf);
  let { lines } = card;
  for (const [field, value] of Object.entries(changes)) {
    const write = WRITERS[field];
    if (write) lines = write(lines, value);
    else console.log(`Unsure of how to apply changes to ${field}`);
  }
  if (changes.name) contact.name = formatDisplayName(changes.name);
  contact.info.vcf = ContentLines.writeComponent({ ...card, lines });
}

type Writer = (lines: readonly ContentLine[], value: any) => readonly ContentLine[];

const list =
  <Entry extends { readonly type?: string }>(name: string, form: EntryForm<Entry>): Writer =>
  (lines, entries) =>
    setArray<Entry>(name, lines, entries || [], form);

const WRITERS: Readonly<Record<string, Writer>> = {
  name: writeName,
  title: (lines, title: ChangeOf<'title'>) =>
    setSingle('TITLE', lines, ContentLines.escapedText(title)),
  company(lines, company: ChangeOf<'company'>) {
    const [, ...units] = partsOf(lines.find(({ name }) => name === 'ORG')?.value);
    return setSingle('ORG', lines, valueOfParts([company, ...units]));
  },
  nicknames: list('NICKNAME', textEntries),
  phoneNumbers: list('TEL', phoneEntries),
  emailAddresses: list('EMAIL', textEntries),
  urls: list('URL', urlEntries),
  birthdays: list('BDAY', birthdayEntries),
  addresses: list('ADR', addressEntries),
  notes: (lines, notes: ContactFormData['notes']) =>
    setSingle('NOTE', lines, ContentLines.escapedText(notes ?? '')),
};

/** Middle names and titles stay: the form does not show them. */
function writeName(lines: readonly ContentLine[], name: NameRecord): readonly ContentLine[] {
  const former = partsOf(lines.find(line => line.name === 'N')?.value);
  const [, , ...others] = [...former, ...Array<string>(NAME_PARTS).fill('')].slice(
    0,
    Math.max(NAME_PARTS, former.length),
  );
  const parts = valueOfParts([name.familyName, name.givenName, ...others]);
  const displayName = ContentLines.escapedText(formatDisplayName(name));
  return setSingle('FN', setSingle('N', lines, parts), displayName);
}

const isDate = (line: ContentLine) =>
  ContentLines.parameterValues(line, 'VALUE')[0]?.toLowerCase() !== 'text';

/** Some programs write a year that stands for none, and say so. */
function birthdayOf(line: ContentLine) {
  const date = parseBirthday(ContentLines.plainText(line.value));
  const [omitted] = ContentLines.parameterValues(line, 'X-APPLE-OMIT-YEAR');
  return Number(omitted) === date.year ? { ...date, year: -1 } : date;
}

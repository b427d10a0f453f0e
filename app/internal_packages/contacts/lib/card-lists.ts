import { ContentLines } from 'quenby-exports';
import type { BirthdayRecord, ContactFormData } from './contact-form-data';
import {
  addressEntries,
  entriesOf,
  parseBirthday,
  phoneEntries,
  serializeBirthday,
  setArray,
  textEntries,
  urlEntries,
  type EntryForm,
} from './vcf-helpers';

type ContentLine = ContentLines.ContentLine;
type Entries<Entry> = readonly Entry[] | false | undefined;

/** A field of the address book whose entries have a line of the card each. */
class CardList<Entry extends { readonly type?: string }> {
  constructor(
    private readonly name: string,
    private readonly form: EntryForm<Entry>,
  ) {}

  readonly read = (lines: readonly ContentLine[]): Entry[] | false =>
    entriesOf(this.name, lines, this.form);

  /** The card's lines with these entries instead of the former ones. */
  readonly write = (lines: readonly ContentLine[], entries: Entries<Entry>): ContentLine[] =>
    setArray(this.name, lines, entries || [], this.form);
}

const birthdayEntries: EntryForm<BirthdayRecord & { readonly type?: string }> = {
  read: line => ({ date: birthdayOf(line) }),
  write: ({ date }) => serializeBirthday(date),
};

/** Some programs write a year that stands for none, and say so. */
function birthdayOf(line: ContentLine) {
  const date = parseBirthday(ContentLines.plainText(line.value));
  const [omitted] = ContentLines.parameterValues(line, 'X-APPLE-OMIT-YEAR');
  return Number(omitted) === date.year ? { ...date, year: -1 } : date;
}

/** By the names of the form's fields. */
export const CARD_LISTS = {
  emailAddresses: new CardList('EMAIL', textEntries),
  phoneNumbers: new CardList('TEL', phoneEntries),
  addresses: new CardList('ADR', addressEntries),
  birthdays: new CardList('BDAY', birthdayEntries),
  urls: new CardList('URL', urlEntries),
  nicknames: new CardList('NICKNAME', textEntries),
} satisfies Partial<Record<keyof ContactFormData, unknown>>;

/** Only Google's contacts have them in the form. Cards keep theirs as they are. */
export const RELATIONS = new CardList('RELATED', textEntries);

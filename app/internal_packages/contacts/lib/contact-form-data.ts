/** A contact of any source, as the address book shows and edits it. */

export interface NameRecord {
  readonly displayName?: string;
  readonly givenName?: string;
  readonly familyName?: string;
  readonly honorificPrefix?: string;
  readonly honorificSuffix?: string;
}

export interface ValueRecord {
  readonly value: string;
  /** A label such as "home". */
  readonly type?: string;
}

export interface AddressRecord {
  readonly streetAddress?: string;
  /** The second line, such as the flat. */
  readonly extendedAddress?: string;
  readonly city?: string;
  readonly region?: string;
  readonly postalCode?: string;
  readonly country?: string;
  readonly type?: string;
  /** The whole address for people to read. */
  readonly formattedValue?: string;
}

/** Parts that nobody knows are missing, or less than 1. */
export interface DateRecord {
  readonly year?: number | null;
  /** From 1. */
  readonly month?: number | null;
  readonly day?: number | null;
}

export interface BirthdayRecord {
  readonly date?: DateRecord;
}

export interface RelationRecord {
  readonly person: string;
  readonly type?: string;
}

/** False where the source has no entry of the kind, so that an emptied list counts as a change. */
type ListOf<Entry> = readonly Entry[] | false;

export interface ContactFormData {
  readonly name?: NameRecord;
  readonly company?: string;
  readonly title?: string;
  readonly nicknames?: ListOf<ValueRecord>;
  readonly phoneNumbers?: ListOf<ValueRecord>;
  readonly emailAddresses?: ListOf<ValueRecord>;
  readonly urls?: ListOf<ValueRecord>;
  readonly addresses?: ListOf<AddressRecord>;
  readonly birthdays?: ListOf<BirthdayRecord>;
  readonly relations?: ListOf<RelationRecord>;
  readonly notes?: string;
  readonly photoURL?: string;
}

export interface ContactFormMetadata {
  /** Where the contact comes from. */
  readonly origin: string;
  readonly readonly: boolean;
}

export interface ParsedContactInfo {
  readonly metadata: ContactFormMetadata;
  readonly data: ContactFormData;
}

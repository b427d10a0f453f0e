import { localized } from '../../intl';
import { RegExpUtils } from '../../regexp-utils';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Model } from './model';

const attributes = {
  ...Model.attributes,
  filename: Attributes.String<string | null>({ modelKey: 'filename', queryable: true }),
  size: Attributes.Number({ modelKey: 'size' }),
  contentType: Attributes.String<string | null>({ modelKey: 'contentType' }),
  messageId: Attributes.String<string | null>({ modelKey: 'messageId' }),
  /** What an inline picture is called in the message's body. */
  contentId: Attributes.String<string | null>({ modelKey: 'contentId' }),
};

const NAMES_BY_TYPE = new Map([
  ['text/calendar', 'Event.ics'],
  ['image/png', 'Unnamed Image.png'],
  ['image/jpg', 'Unnamed Image.jpg'],
  ['image/jpeg', 'Unnamed Image.jpg'],
]);

const CONTROL_CHARACTERS = /[\u0000-\u001f\u007f-\u009f]/g;
/** They can make "exe.gpj" read "jpg.exe". */
const DIRECTION_MARKS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
/** Windows takes them for devices, with any extension and with blanks before it. */
const DEVICE_NAME = /^(con|prn|aux|nul|(com|lpt)[0-9¹²³]|conin\$|conout\$) *(\.|$)/i;

const SIZE_UNITS = [
  { name: 'GB', bytes: 1_000_000_000, decimals: 1 },
  { name: 'MB', bytes: 1_000_000, decimals: 1 },
  { name: 'KB', bytes: 1000, decimals: 0 },
  { name: 'B', bytes: 1, decimals: 0 },
];

export interface File extends MembersOf<typeof attributes> {}

/** An attachment of a message. */
export class File extends Model {
  static override attributes = attributes;

  displayName(): string {
    // A name that runs backwards from some letter on could hide what kind of file it is.
    return (
      this.filename?.replace(DIRECTION_MARKS, '') ||
      NAMES_BY_TYPE.get(this.contentType ?? '') ||
      localized('Unnamed Attachment')
    );
  }

  /** A name that every desktop system accepts for a file, and that names nothing outside its folder. */
  safeDisplayName(): string {
    const name = this.displayName()
      .replace(CONTROL_CHARACTERS, '')
      .replace(DIRECTION_MARKS, '')
      .replace(RegExpUtils.illegalPathCharactersRegexp(), '-')
      .replace(/[. ]+$/, '');
    if (DEVICE_NAME.test(name)) return `_${name}`;
    return name || '-';
  }

  /** In lower case and without the full stop; empty when there is none. */
  displayExtension(): string {
    const name = this.displayName().toLowerCase().split(/[\\/]/).pop()!;
    const stop = name.lastIndexOf('.');
    return stop > 0 ? name.slice(stop + 1) : '';
  }

  displayFileSize(bytes = this.size): string {
    if (!bytes) return localized('Empty');
    const unit = SIZE_UNITS.find(candidate => bytes >= candidate.bytes) ?? SIZE_UNITS.at(-1)!;
    const steps = 10 ** unit.decimals;
    return `${Math.round(bytes / (unit.bytes / steps)) / steps} ${unit.name}`;
  }
}

import { type ContentLine, parameterValues, plainText, readComponents } from './content-lines';
import { searchedText } from './searched-text';

/** What the columns of a contact or a group say of its card. */
export interface CardFacts {
  readonly uid: string;
  readonly isGroup: boolean;
  readonly name: string;
  readonly email: string;
  /** All of them, in the card's order. */
  readonly emails: readonly string[];
  /** Bare UIDs of the members, when it is a group. */
  readonly members: readonly string[];
  /** What the search finds it by, as `searchedText` writes it. */
  readonly words: string;
}

/** Null when the text is no card. */
export function readCard(vcf: string): CardFacts | null {
  let lines: readonly ContentLine[];
  try {
    const card = readComponents(vcf).find(({ name }) => name === 'VCARD');
    if (!card) return null;
    lines = card.lines;
  } catch {
    return null;
  }
  const values = (name: string) =>
    lines.filter(line => line.name === name).map(({ value }) => plainText(value).trim());
  const first = (name: string) => values(name).find(value => value !== '') ?? '';
  const emails = values('EMAIL').filter(value => value !== '');
  const email = preferredEmail(lines) || (emails[0] ?? '');
  const company = first('ORG').split(';')[0]!;
  const name = first('FN') || nameOfParts(lines) || company || email;
  const kind = first('KIND') || first('X-ADDRESSBOOKSERVER-KIND');
  return {
    uid: first('UID'),
    isGroup: kind.toLowerCase() === 'group',
    name,
    email,
    emails,
    members: [...values('MEMBER'), ...values('X-ADDRESSBOOKSERVER-MEMBER')].map(bareUid),
    words: searchedText(
      [...new Set([name, ...values('NICKNAME'), company, ...emails])].filter(Boolean).join(' '),
    ),
  };
}

/**
 * Cards and groups may write the same UID with this prefix or without it, and some groups have it twice: an earlier
 * version of this program put it before one that had it.
 */
export const bareUid = (uid: string) => uid.replace(/^(urn:uuid:)+/i, '');

/** "Lee;Ann;Marie;Dr.;" is Dr. Ann Marie Lee. */
function nameOfParts(lines: readonly ContentLine[]): string {
  const parts = lines.find(({ name }) => name === 'N')?.value.split(/(?<!\\);/) ?? [];
  const [family, given, middle, before, after] = parts.map(part => plainText(part).trim());
  return [before, given, middle, family, after].filter(Boolean).join(' ');
}

/** Version 4 numbers them from 1, older cards mark one. */
function preferredEmail(lines: readonly ContentLine[]): string {
  const ranked = lines
    .filter(line => line.name === 'EMAIL' && line.value.trim() !== '')
    .map(line => {
      const types = parameterValues(line, 'TYPE').flatMap(type => type.toLowerCase().split(','));
      const rank = Number(parameterValues(line, 'PREF')[0]) || (types.includes('pref') ? 1 : 101);
      return { email: plainText(line.value).trim(), rank };
    });
  return ranked.sort((one, other) => one.rank - other.rank)[0]?.email ?? '';
}

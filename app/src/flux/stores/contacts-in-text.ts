import { RegExpUtils } from '../../regexp-utils';
import { Contact } from '../models/contact';

/** What a name does not hold. A comma may stand in one: "Hill, Bob <bob@…>, Lind, Ann <ann@…>". */
const SEPARATORS = [';', '\n', '\r'];
/** Chinese, Japanese and Arabic ones. */
const FOREIGN_COMMAS = /[，、،]/g;
const FOREIGN_SEMICOLONS = /[；؛]/g;
/** A name in quotes, which may hold separators, right before an address. */
const QUOTED_NAME = /(?:^|[,，、،;；؛\n\r])\s*"([^"\n\r]*)"\s*$/;

/**
 * Every address in the text, with the name before it where the address is in brackets:
 * "Ann Lee <ann@example.org>, ben@example.org". Without a name the address takes its place.
 */
export function contactsInText(written: string): Contact[] {
  // Names keep theirs, and so every sign has to stay in its place.
  const text = written.replace(FOREIGN_COMMAS, ',').replace(FOREIGN_SEMICOLONS, ';');
  let endOfPrevious = 0;
  return [...text.matchAll(RegExpUtils.emailRegex())].map(({ 0: match, index }) => {
    const end = index + match.length;
    const [before = '', after = ''] = [text[index - 1], text[end]];
    const isQuoted = isQuote(match[0]) && isQuote(after);
    const email = isQuoted ? match.slice(1) : match;
    const isClosed = after === ')' || after === '>';
    const isBracketed = isClosed && (before === '(' || before === '<');
    const starts = SEPARATORS.map(separator => text.lastIndexOf(separator, index) + 1);
    const start = Math.max(endOfPrevious, ...starts);
    const quoted = QUOTED_NAME.exec(
      written.slice(endOfPrevious, Math.max(endOfPrevious, index - 1)),
    );
    const bareName = () =>
      withoutQuotes(
        written
          .slice(start, index - 1)
          .replace(/^[\s,，、،]+/, '')
          .trim(),
      );
    const name = isBracketed ? (quoted?.[1] ?? bareName()) : '';
    endOfPrevious = isClosed ? end + 1 : end;
    return new Contact({ email, name: name || email });
  });
}

function withoutQuotes(name: string): string {
  return isQuote(name[0]) && isQuote(name.at(-1)) ? name.slice(1, -1) : name;
}

function isQuote(character: string | undefined): boolean {
  return character === '"' || character === "'";
}

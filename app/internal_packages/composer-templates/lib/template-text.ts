import { harmlessMarkup, QuotedHTMLTransformer, RegExpUtils } from 'quenby-exports';

/** Letters, also with the accents of European languages, and what file names take everywhere. */
const NOT_IN_NAMES = /[^a-zA-Z\u00C0-\u017F0-9_\- ]/g;

export const isValidName = (name: string) => name.search(NOT_IN_NAMES) === -1;

export const nameForSubject = (subject: string) => subject.replace(NOT_IN_NAMES, '');

/** What the person has written themselves; empty when that is no more than empty lines. */
export function ownText(body: string): string {
  const text = QuotedHTMLTransformer.removeQuotedHTML(harmlessMarkup(body));
  const signature = text.search(RegExpUtils.quenbySignatureRegex());
  // The editor puts a signature into an element of its own.
  const own = signature === -1 ? text : text.slice(0, signature).replace(/<div>$/, '');
  return own.replace(/<\/?(?:br|div)\b[^>]*>/g, '').trim() === '' ? '' : own;
}

const EMPTY_LINES_AT_END = /(?:<br\s*\/?>|<div>\s*<\/div>|\s)+$/;

/** With one empty line, as whoever writes above a signature or a quote leaves it. */
export const aboveRest = (text: string) =>
  `${text.replace(EMPTY_LINES_AT_END, '')}<div><br/></div>`;

/** The text that a template takes the place of ends where the signature or the quote begins. */
export function splitBody(body: string): readonly [text: string, rest: string] {
  const starts = [body.indexOf('<signature'), body.search(RegExpUtils.nativeQuoteStartRegex())];
  const start = Math.min(...starts.filter(each => each !== -1), body.length);
  return [body.slice(0, start), body.slice(start)];
}

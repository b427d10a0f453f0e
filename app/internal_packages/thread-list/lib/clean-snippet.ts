/** Where the words of others begin: a quoted message, a signature, a footer. In the order of use. */
const QUOTED_LINES = /^(?:\s*>+.*(?:\r?\n|$))+/;

const VERBS = [
  'wrote',
  'rakstīja',
  'schrieb',
  'schreef',
  'a écrit',
  'escribió',
  'escreveu',
  'ha scritto',
  'napisał',
  'napisała',
  'написал',
  'написала',
  'пишет',
  'skrev',
  'kirjoitti',
  'kirjutas',
  'rašė',
  'írta',
  'napsal',
  'napsala',
];
const DATE = String.raw`(?:\d{1,2}[./-]\d{1,2}[./-]\d{2,4}|\d{4}-\d{2}-\d{2})`;
const HEADER = '(?:From|Sent|To|Cc|Bcc|Date|Reply-To|Subject)';

const MARKERS = [
  // "See you on Monday" is no attribution, though one may follow.
  /\bOn\s[\s\S]{0,200}?\bwrote:/,
  new RegExp(String.raw`${DATE}[\s\S]{0,150}?[\s>,](?:${VERBS.join('|')})[^\r\n:]{0,80}:`, 'iu'),
  /-{2,}\s*(?:Original Message|Forwarded message|Reply message)\s*-{2,}/i,
  new RegExp(String.raw`(?:^|\n)(?:${HEADER}\s*:.*\r?\n){2,}`, 'i'),
  /(?:^|\n)--[ \t]*(?:\r?\n|$)/,
  /\bSent from my \w+/i,
];

/** The beginning of an attribution that the preview has cut off. */
const DANGLING_OPENER = /[\s>,]*(?<![A-Za-z0-9_])(?:On|Am|Le|El|Op|Den|Il|В|W dniu)\s*$/iu;

/** What the sender wrote, on one line: without quotes, signature and footer. */
export function cleanSnippet(snippet: string | null | undefined): string {
  if (!snippet) return '';
  const own = MARKERS.reduce(withoutOthersWords, snippet.replace(QUOTED_LINES, ''));
  return onOneLine(own) || onOneLine(snippet);
}

/** What stands above the sender's own words goes with the marker; else everything after them does. */
function withoutOthersWords(text: string, marker: RegExp): string {
  const match = marker.exec(text);
  if (!match) return text;
  const before = text.slice(0, match.index);
  return before.trim() === '' ? text.slice(match.index + match[0].length) : before;
}

function onOneLine(text: string): string {
  return text.replace(/\s+/g, ' ').replace(DANGLING_OPENER, '').trim();
}

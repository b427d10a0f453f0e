/** Whatever the browser's parser gives to that of styles by itself, also where nothing will be shown. */
const STYLED = ['style', 'media', 'sizes', 'value'] as const;

const ENDING = '-unread';
export const UnreadAttributes: readonly string[] = STYLED.map(name => name + ENDING);

/** Others would come back as numbers. */
const BLANKS = '[ \\t\\n\\f\\r]*';
const WRITTEN = new RegExp(`(?:${STYLED.join('|')})(?=${BLANKS}=)`, 'gi');
const UNREAD = new RegExp(`(${STYLED.join('|')})${ENDING}(?=${BLANKS}=)`, 'gi');

/** The first type counts, and this is none. */
const UNREAD_SHEET = '<style type="-"';

/**
 * The same text for a parser that is to read no styles in it. Chromium dies of some thousand brackets within each
 * other, and takes twice as long for each `color-mix()` within another: forty of them would never end.
 */
export function withUnreadStyles(html: string): string {
  return html.replace(/<style(?=[\s/>])/gi, UNREAD_SHEET).replace(WRITTEN, `$&${ENDING}`);
}

/** What has become of such a text, once all that is too nested has left it. */
export function withReadStyles(html: string): string {
  return html.replaceAll(UNREAD_SHEET, '<style').replace(UNREAD, '$1');
}

/** Gives an element back the style that its text was without, if it can be read. */
export function readStyleOf(element: HTMLElement): void {
  const style = element.getAttribute(`style${ENDING}`);
  if (style && !isTooNested(style)) element.setAttribute('style', style);
}

/** More than any mail has within each other: round brackets, and brackets of all kinds. */
const MOST_ROUND = 8;
const MOST_OPEN = 100;
/** Chromium also dies of a selector with some ten thousand parts that hold others. */
const MOST_PARTS = 10_000;

/**
 * What any browser takes for an address, up to the first bracket that closes. Pictures are called "photo(1).png", and
 * where somebody forgot the quotes only that one declaration is lost.
 */
const PLAIN_ADDRESS = String.raw`(?<![-\w#@\0\u0080-\uffff])url\((?![ \t\n\f\r]*["'])[^\\)]*(?:\\[^][^\\)]*)*\)?`;

/** What else may name one: by escaped signs, "url" can be written in many ways. Quoted ones are like any function. */
const ADDRESS = String.raw`(?:url|\\(?:[\da-f]{1,6}(?:\r\n|\s)?|[^])[-\w\u0080-\uffff]*)\((?![ \t\n\f\r]*["'])`;

/**
 * The brackets of a style, and whatever may hold some that are none: comments, strings, addresses, escaped signs.
 * What one browser may take for an address and the next for a function could hide brackets, and is "unclear".
 */
const PIECES = new RegExp(
  [
    String.raw`\/\*[^]*?(?:\*\/|$)`,
    String.raw`"[^"\\\n\r\f]*(?:\\(?:\r\n|[^])[^"\\\n\r\f]*)*"?`,
    String.raw`'[^'\\\n\r\f]*(?:\\(?:\r\n|[^])[^'\\\n\r\f]*)*'?`,
    PLAIN_ADDRESS,
    String.raw`${ADDRESS}[^"'()\\{}[\]/]*(?:(?:\\[^]|\/(?!\*))[^"'()\\{}[\]/]*)*\)`,
    `(?<unclear>${ADDRESS})`,
    String.raw`\\[^]`,
    String.raw`[()[\]{}&]`,
  ].join('|'),
  'gi',
);

const CLOSING: Readonly<Record<string, string>> = { '(': ')', '[': ']', '{': '}' };

/** Whether a style, or one of the other values that are read like it, could hold up or end the window. */
export function isTooNested(css: string): boolean {
  const open: string[] = [];
  let round = 0;
  let parts = 0;
  for (const { 0: piece, groups } of css.matchAll(PIECES)) {
    if (groups!['unclear']) return true;
    if (piece === '(' || piece === '&') parts++;
    if (piece in CLOSING) {
      open.push(CLOSING[piece]!);
      if (piece === '(') round++;
    } else if (piece === open.at(-1)) {
      // Each is closed by its own kind alone.
      open.pop();
      if (piece === ')') round--;
    }
    if (round > MOST_ROUND || open.length > MOST_OPEN || parts > MOST_PARTS) return true;
  }
  return false;
}

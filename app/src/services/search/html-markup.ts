/** What `readMarkup` finds, in order. */
export interface MarkupReader {
  /** `raw`: with its entities. */
  text(raw: string): void;
  /** `name` in lower case; `tag` as it stands in the HTML. */
  open(name: string, tag: string): void;
  close(name: string): void;
  /** No more is wanted. */
  readonly isDone: boolean;
}

/** What stands in these is no text of the page and no markup either. */
const OPAQUE = new Set(['style', 'script', 'title', 'textarea', 'xmp', 'iframe', 'noframes']);

const [QUOTE, APOSTROPHE, EQUALS, GREATER] = [...'"\'=>'].map(mark => mark.charCodeAt(0));

/**
 * Goes once through HTML and tells its texts and tags apart. Where something has no end the rest
 * belongs to it, as in a browser. Building a document would take several times as long, which counts
 * when a mailbox is indexed.
 */
export function readMarkup(html: string, reader: MarkupReader): void {
  let position = 0;
  while (position < html.length && !reader.isDone) {
    const start = html.indexOf('<', position);
    const textEnd = start === -1 ? html.length : start;
    if (textEnd > position) reader.text(html.slice(position, textEnd));
    if (start === -1) return;
    position = readTag(html, start, reader);
  }
}

/** Returns where the text goes on. */
function readTag(html: string, start: number, reader: MarkupReader): number {
  const next = html[start + 1];
  if (next === '!' || next === '?') return endOfDeclaration(html, start);
  const isClosing = next === '/';
  const nameStart = isClosing ? start + 2 : start + 1;
  const nameEnd = endOfName(html, nameStart);
  if (nameEnd === nameStart) {
    // "a < b" is no tag.
    reader.text('<');
    return start + 1;
  }
  const name = html.slice(nameStart, nameEnd).toLowerCase();
  const end = endOfTag(html, nameEnd);
  if (isClosing) reader.close(name);
  else if (OPAQUE.has(name)) return endOfElement(html, name, end);
  else reader.open(name, html.slice(start, end));
  return end;
}

function endOfDeclaration(html: string, start: number): number {
  const mark = html.startsWith('<!--', start) ? '-->' : '>';
  const end = html.indexOf(mark, start + 2);
  return end === -1 ? html.length : end + mark.length;
}

function endOfName(html: string, start: number): number {
  let end = start;
  for (; end < html.length; end++) {
    const code = html.charCodeAt(end);
    const isLetter = (code | 0x20) >= 0x61 && (code | 0x20) <= 0x7a;
    // Digits and the marks of names like "o:p" may follow a letter.
    if (!isLetter && (end === start || code <= 0x20 || code === 0x2f || code === GREATER)) break;
  }
  return end;
}

function endOfTag(html: string, start: number): number {
  let quote = 0;
  let previous = 0;
  for (let i = start; i < html.length; i++) {
    const code = html.charCodeAt(i);
    if (quote !== 0) {
      if (code === quote) quote = 0;
    } else if (code === GREATER) {
      return i + 1;
    } else if ((code === QUOTE || code === APOSTROPHE) && previous === EQUALS) {
      quote = code;
    }
    if (code > 0x20) previous = code;
  }
  return html.length;
}

function endOfElement(html: string, name: string, start: number): number {
  const closing = new RegExp(`</${name}[^>]*>?`, 'gi');
  closing.lastIndex = start;
  return closing.test(html) ? closing.lastIndex : html.length;
}

import { textOfBytes } from './charset';
import { decodeWords } from './encoded-words';

const CHARSET_OF_THE_TEXT = /;\s*charset\s*=\s*"?([^\s";]+)/i;

/**
 * The fields of a message or of one of its parts, from the bytes as they were sent. The server's
 * own summary would not do: it has lost characters that were written without any encoding.
 */
export class HeaderFields {
  private readonly values = new Map<string, string[]>();

  constructor(header: Buffer) {
    // One character per byte for now: only the values that are asked for need decoding.
    const text = header.toString('latin1');
    let start = 0;
    while (start < text.length) {
      const end = endOfField(text, start);
      const field = text.slice(start, end);
      if (field === '\n' || field === '\r\n') return;
      this.add(field);
      start = end;
    }
  }

  /** The first field of that name, on one line, "" when there is none. `name` in lower case. */
  get(name: string): string {
    return this.decoded(this.values.get(name)?.[0] ?? '');
  }

  /** A field whose text a person reads. */
  text(name: string): string {
    return readable(decodeWords(this.get(name)));
  }

  /** All fields of that name as one list: some mailers repeat To instead of adding to it. */
  list(name: string): string {
    return (this.values.get(name) ?? []).map(value => this.decoded(value)).join(', ');
  }

  /** All fields, as people read them: each with its name in lower case. */
  all(): [name: string, text: string][] {
    return [...this.values].flatMap(([name, values]) =>
      values.map((value): [string, string] => [name, readable(decodeWords(this.decoded(value)))]),
    );
  }

  /** The bytes of the first field of that name, however its lines were folded. */
  bytes(name: string): string {
    return (this.values.get(name)?.[0] ?? '').replace(/\s+/g, ' ');
  }

  private add(field: string): void {
    const colon = field.indexOf(':');
    if (colon < 1) return;
    const name = field.slice(0, colon).trimEnd().toLowerCase();
    const values = this.values.get(name);
    const value = field.slice(colon + 1);
    if (values) values.push(value);
    else this.values.set(name, [value]);
  }

  private decoded(value: string): string {
    const line = value.replace(/\r?\n(?=[ \t])/g, '').trim();
    if (/^[\x20-\x7e\t]*$/.test(line)) return line;
    return textOfBytes(Buffer.from(line, 'latin1'), this.charset());
  }

  /** Header fields name no charset of their own, but they tend to share that of the text. */
  private charset(): string | undefined {
    return CHARSET_OF_THE_TEXT.exec(this.values.get('content-type')?.[0] ?? '')?.[1];
  }
}

function readable(text: string): string {
  return text.replace(/[\0-\x1f\x7f]+/g, ' ').trim();
}

/** A line that begins with a blank continues the one before. */
function endOfField(text: string, start: number): number {
  let newline = text.indexOf('\n', start);
  while (newline !== -1) {
    const next = text.charCodeAt(newline + 1);
    const isEmptyLine = newline === start || (newline === start + 1 && text[start] === '\r');
    if (isEmptyLine || (next !== 0x20 && next !== 0x09)) return newline + 1;
    newline = text.indexOf('\n', newline + 1);
  }
  return text.length;
}

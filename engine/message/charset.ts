import { isAscii, isUtf8 } from 'node:buffer';
import iconv from 'iconv-lite';
import { likelyCharset } from './undeclared-charset';

/** Here ASCII bytes stand for other characters, switched by escapes. */
const SWITCHED = /^(?:iso-?2022|(?:unicode-1-1-)?utf-?7$)/i;
/** Two or more bytes for every character, ASCII included. */
const WIDE = /^(?:utf-?(?:16|32)|ucs-?[24])/i;
const EAST_ASIAN = /^(?:gb|big|euc|ks_c|(?:x-)?s(?:hift[-_]?)?jis|cp9|windows-(?:31j|9))/i;
/** The decoding library also knows these, which are no charsets of any mail. */
const NOT_A_CHARSET = /^(?:hex|base-?64)$/i;

/**
 * The text that bytes from a mail stand for. Mailers often name the wrong charset or none, so what
 * the bytes themselves say comes first: text that reads as UTF-8 is UTF-8. Then the charset they
 * name, when it fits, and at last one that every byte fits: Windows-1252 or a Russian one.
 */
export function textOfBytes(bytes: Buffer, declaredCharset = ''): string {
  const declared = declaredCharset.trim();
  if (isAscii(bytes)) {
    const isPlain = !SWITCHED.test(declared) && !(WIDE.test(declared) && bytes.includes(0));
    return isPlain ? bytes.toString('latin1') : (decoded(bytes, declared) ?? bytes.toString());
  }
  return withoutByteOrderMark(textOfRichBytes(bytes, declared));
}

function textOfRichBytes(bytes: Buffer, declared: string): string {
  const utf8 = bytes.toString();
  if (isUtf8(bytes) ? !isTwoByteText(utf8, declared) : isReadable(utf8)) return utf8;
  const asDeclared = decoded(bytes, declared);
  if (asDeclared !== undefined && isReadable(asDeclared)) return asDeclared;
  return iconv.decode(bytes, likelyCharset(bytes));
}

/**
 * Pairs of bytes in an East Asian charset can be valid UTF-8 by accident, but then they read as
 * Greek, Cyrillic or accented letters and never as what UTF-8 writes with three bytes.
 */
function isTwoByteText(utf8: string, declared: string): boolean {
  return EAST_ASIAN.test(declared) && !/[\u0800-\uffff]/.test(utf8);
}

function decoded(bytes: Buffer, charset: string): string | undefined {
  if (!charset || NOT_A_CHARSET.test(charset) || !iconv.encodingExists(charset)) return undefined;
  return iconv.decode(SWITCHED.test(charset) ? withoutIdleSwitches(bytes) : bytes, charset);
}

/**
 * Each encoded word of a subject ends with a switch to ASCII, and the next begins with another switch. Once the words
 * are joined, the decoder takes the two in a row for a broken character.
 */
function withoutIdleSwitches(bytes: Buffer): Buffer {
  return Buffer.from(bytes.toString('latin1').replace(/\x1b\([BJ](?=\x1b)/g, ''), 'latin1');
}

/** A single broken character, cut off or from another program's footer, does not disprove a charset. */
function isReadable(text: string): boolean {
  let foreign = 0;
  let broken = 0;
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    if (unit < 0x80) continue;
    foreign++;
    if (unit === 0xfffd) broken++;
  }
  return broken * 20 <= foreign;
}

function withoutByteOrderMark(text: string): string {
  return text.charCodeAt(0) === 0xfeff ? text.slice(1) : text;
}

import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/** Tells texts apart without keeping them. One that comes back from the mail server may have one more line end. */
export function digestOfText(text: string): string {
  const words = text.replaceAll('\r\n', '\n').trimEnd();
  return bytesToHex(sha256(utf8ToBytes(words))).slice(0, 16);
}

/**
 * The Message-ID of the draft that keeps what was written while the message itself was leaving. The window and the
 * sync engine may both find such a text: named alike, it is kept once.
 */
export function lateTextId(headerMessageId: string, text: string): string {
  // Mail servers also find a Message-ID within a longer one, and would give this draft for a copy of the other.
  return headerMessageId.replace(/@|$/, `.${digestOfText(text)}$&`);
}

/** The Message-ID of the draft that such a text was taken out of. Undefined for any other message. */
export function idBeforeLateText(headerMessageId: string): string | undefined {
  const former = headerMessageId.replace(/\.[0-9a-f]{16}(?=@|$)/, '');
  return former === headerMessageId ? undefined : former;
}

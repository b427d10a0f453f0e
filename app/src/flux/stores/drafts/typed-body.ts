import type { Message } from '../../models/message';

const HTML_ESCAPES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };

/** A text that somebody has typed outside the editor, as HTML. */
export function typedTextAsHTML(text: string): string {
  return text
    .replace(/[&<>]/g, character => HTML_ESCAPES[character]!)
    .replace(/\r\n?|\n/g, '<br/>');
}

/** Puts such a text above all that a draft says already. */
export function bodyBeginningWith(text: string, { plaintext, body }: Message): string {
  return `${plaintext ? text : typedTextAsHTML(text)}\n\n${body}`;
}

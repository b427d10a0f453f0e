import {
  convertPlaintextToHTML,
  deepenPlaintextQuote,
} from '../../../components/composer-editor/plaintext';
import { DOMUtils } from '../../../dom-utils';
import { localized } from '../../../intl';
import { InlineStyleTransformer } from '../../../services/inline-style-transformer';
import { SanitizeTransformer } from '../../../services/sanitize-transformer';
import { visibleText } from '../../../services/search/visible-text';
import { withoutStackedMarks } from '../../../utils/stacked-marks';
import type { Contact } from '../../models/contact';
import type { File } from '../../models/file';
import type { Message } from '../../models/message';

const { escapeHTMLCharacters } = DOMUtils;

/** Without pictures that came as parts of the message, unless these go along with the new one. */
function withoutLostImages(cleanHTML: string, files: readonly File[]): string {
  const kept = new Set(files.map(({ contentId }) => contentId));
  return cleanHTML.replace(/<img\b[^>]*>/gi, tag => {
    const contentId = /\ssrc="cid:([^"]*)"/i.exec(tag)?.[1];
    return contentId === undefined || kept.has(contentId) ? tag : '';
  });
}

/** Other mail programs, and our own search for quotes, know a quoted message by these classes. */
const QUOTE_STYLE = 'margin:0 0 0 .8ex;border-left:1px #ccc solid;padding-left:1ex;';

/**
 * The message's text as it can stand in a draft.
 *
 * @param files of the message that the draft gets too
 */
export async function quotableBody(
  { body = '', plaintext }: Message,
  isHTML: boolean,
  files: readonly File[] = [],
): Promise<string> {
  const text = body ?? '';
  if (!isHTML) {
    const words = plaintext ? text : visibleText(text, { showsLinks: true, isDraft: true });
    return deepenPlaintextQuote(withoutStackedMarks(words));
  }
  const html = plaintext ? convertPlaintextToHTML(text) : text;
  return InlineStyleTransformer.run(withoutLostImages(await SanitizeTransformer.run(html), files));
}

/** @param quoted from `quotableBody` */
export function replyBody(message: Message, quoted: string, isHTML: boolean): string {
  const attribution = message.replyAttributionLine();
  if (!isHTML) return `\n\n${attribution}\n${quoted}`;
  return [
    '<br/><br/>',
    `<div class="gmail_quote_attribution">${escapeHTMLCharacters(attribution)}</div>`,
    `<blockquote class="gmail_quote" style="${QUOTE_STYLE}">${quoted}<br/></blockquote>`,
  ].join('');
}

/** @param quoted from `quotableBody` */
export function forwardBody(message: Message, quoted: string, isHTML: boolean): string {
  const separator = `---------- ${localized('Forwarded Message')} ---------`;
  const headers = headersOf(message);
  if (!isHTML) return `\n\n${separator}\n\n${headers.join('\n')}\n\n${quoted}`;
  const lines = headers.map(escapeHTMLCharacters).join('<br>');
  const start = `<br>${separator}<br><br>${lines}<br><br>`;
  return `<br/><div class="gmail_quote">${start}${quoted}<br/></div>`;
}

function headersOf(message: Message): string[] {
  const { from, subject, date, to, cc } = message;
  const people = (contacts: readonly Contact[]) => contacts.map(String).join(', ');
  // "From" is what other programs look for, whatever the language.
  const headers: [name: string, value: string | false][] = [
    ['From', people(from)],
    [localized('Subject'), subject],
    [localized('Date'), date && message.formattedDate()],
    [localized('To'), people(to)],
    [localized('Cc'), people(cc)],
  ];
  return headers.filter(([, value]) => value).map(([name, value]) => `${name}: ${value}`);
}

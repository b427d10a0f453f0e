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
import { Actions } from '../../actions';
import type { Contact } from '../../models/contact';
import type { File } from '../../models/file';
import type { Message } from '../../models/message';
import { isInText, withoutLostPictures } from '../../models/utils/files-in-text';

const { escapeHTMLCharacters } = DOMUtils;

const MOST_BYTES_OF_QUOTE = 5_000_000;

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
  // Of plain text, each line runs by its own first letter.
  const html = plaintext ? `<body dir="ltr">${convertPlaintextToHTML(text)}` : text;
  const clean = await SanitizeTransformer.run(html);
  return InlineStyleTransformer.run(withoutLostPictures(clean, files));
}

/** The text of a new answer, with the pictures that it quotes. */
export async function answerTo(
  message: Message,
  isHTML: boolean,
): Promise<{ body: string; files: File[] }> {
  const files = isHTML ? lightPicturesOf(message) : [];
  const quoted = await quotableBody(message, isHTML, files);
  // They go out from here, and may never have been opened.
  for (const file of files) Actions.fetchFile(file);
  return { body: replyBody(message, quoted, isHTML), files };
}

/** None of an album: each "Thank you" would be as heavy, and some servers would refuse it. */
function lightPicturesOf({ body, files }: Message): File[] {
  const pictures = files.filter(file => isInText(file, { body: body ?? '' }));
  const bytes = pictures.reduce((sum, { size }) => sum + (size ?? 0), 0);
  return bytes > MOST_BYTES_OF_QUOTE ? [] : pictures;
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

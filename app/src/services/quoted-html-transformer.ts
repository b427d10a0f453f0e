import type {} from '../global/app-env';
import { quoteStringDetector } from './quote-string-detector';
import { removeAll, withoutBlanks } from './quoted-html/node-text';
import { findQuoteElements } from './quoted-html/quote-elements';
import { removeTrailingFooters } from './quoted-html/trailing-footers';
import { removeUnnecessaryWhitespace } from './quoted-html/trailing-whitespace';

export interface RemovalOptions {
  /** A forwarded message without a word of its own would be empty otherwise. */
  readonly keepIfWholeBodyIsQuote?: boolean;
}

function hasQuotedHTML(html: string): boolean {
  const document = parseHTML(html);
  removeWhatOnlyRepeats(document);
  return findQuoteElements(document).length > 0;
}

/** Also takes away what only repeats in every message: legal notices, signatures at the end. */
function removeQuotedHTML(
  html: string,
  { keepIfWholeBodyIsQuote = false }: RemovalOptions = { keepIfWholeBodyIsQuote: true },
): string {
  const document = parseHTML(html);
  const hasOwnText = removeQuotes(document);
  return outputFor(keepIfWholeBodyIsQuote && !hasOwnText ? parseHTML(html) : document, html);
}

/** Whether there is less to read or see in what `removeQuotedHTML` leaves of a message. */
function hidesContent(html: string): boolean {
  const document = parseHTML(html);
  removeImagesStrippedByAnotherClient(document);
  const whole = contentOf(document);
  return removeQuotes(document) && contentOf(document) !== whole;
}

function appendQuotedHTML(htmlWithoutQuotes: string, originalHTML: string): string {
  const document = parseHTML(htmlWithoutQuotes);
  document.body.append(...findQuoteElements(parseHTML(originalHTML)));
  return outputFor(document, originalHTML);
}

/** Tells the words of a message from those that it repeats of earlier ones. */
export const QuotedHTMLTransformer = {
  hasQuotedHTML,
  removeQuotedHTML,
  hidesContent,
  appendQuotedHTML,
};

/** Whether the message says anything else than what it quotes. */
function removeQuotes(document: Document): boolean {
  removeWhatOnlyRepeats(document);
  removeAll(findQuoteElements(document));
  const hasOwnText = hasWords(document);
  if (document.body) {
    removeAll(quoteStringDetector(document).filter(node => node !== document.body));
    removeUnnecessaryWhitespace(document);
  }
  return hasOwnText;
}

function hasWords({ body }: Document): boolean {
  if (!body) return false;
  const sheets = [...body.querySelectorAll('style')].map(({ textContent }) => textContent);
  return withoutBlanks(body.textContent ?? '') !== withoutBlanks(sheets.join(''));
}

function removeWhatOnlyRepeats(document: Document): void {
  removeImagesStrippedByAnotherClient(document);
  removeTrailingFooters(document);
}

function removeImagesStrippedByAnotherClient(document: Document): void {
  removeAll(document.querySelectorAll('img[alt*="removed by sender"]'));
}

const contentOf = ({ body, images }: Document) =>
  `${images.length} ${withoutBlanks(body?.textContent ?? '')}`;

const isWholeDocument = (html: string) => /<\s?head\s?>|<\s?body[\s>]/i.test(html);

function parseHTML(html: string): Document {
  // A style sheet at the beginning would move into the head otherwise, and be lost in the output.
  const text = isWholeDocument(html) ? html : `<body>${html}`;
  const parser = new DOMParser();
  try {
    return parser.parseFromString(text, 'text/html');
  } catch (error) {
    AppEnv.reportError(error);
    return parser.parseFromString(`HTML Parser Error: ${error}`, 'text/html');
  }
}

function outputFor(document: Document, html: string): string {
  const { body, documentElement } = document.body ? document : parseHTML('');
  return isWholeDocument(html) ? documentElement.innerHTML : body.innerHTML;
}

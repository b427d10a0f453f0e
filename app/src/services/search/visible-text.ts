import { decodeHTML } from 'entities/decode';
import { readMarkup, type MarkupReader } from './html-markup';
import { ListMarks } from './list-marks';

const words = (text: string) => new Set(text.split(' '));

/** Elements that begin a line of their own. */
const BLOCKS = words(
  'address article aside blockquote center dd div dl dt fieldset figure footer form header hr li ' +
    'main nav ol section table tr ul',
);
/** These keep a distance as well. */
const PARAGRAPHS = words('p h1 h2 h3 h4 h5 h6 pre');
/** In a cell these only part its own lines: word processors put one around the text of each. */
const LINES_OF_CELLS = words('p div h1 h2 h3 h4 h5 h6');
const UNSEEN = words('template object svg select');
/** Nothing can stand in these, so they hide nothing. */
const VOID = words('area br col embed hr img input link meta source wbr');

/** Single blanks can stay as they are, which spares most texts the work. */
const UNEVEN_BLANKS = /\s{2,}|[^\S ]/g;
/** The same in a draft, whose indents and columns are made of others that do not break. */
const UNEVEN_BLANKS_OF_DRAFT = /[ \t\r\n\f]{2,}|[\t\r\n\f]/g;
const NO_BREAK_SPACE = '\xa0';
const FIRST_DIGIT = /^[-+−]?\d/;
const HIDES = /\shidden[\s=>]|display\s*:\s*none|visibility\s*:\s*hidden|mso-hide\s*:\s*all/i;
/** The last one is how our own editor writes them. */
const QUOTES = /\stype\s*=\s*["']?cite|gmail_quote|moz-cite|\sspellcheck/i;
const LINK = /\shref\s*=\s*(?:"([^"]*)"|'([^']*)')/i;

const DEEPEST_QUOTE = 20;

export interface VisibleTextOptions {
  /** Where the text may end. */
  readonly maxLength?: number;
  /** Adds the address of each link that does not show it. */
  readonly showsLinks?: boolean;
  /**
   * For people who get the text in place of the HTML. It has the marks of lists, and every block quote
   * is one: received mail is also indented with them.
   */
  readonly isDraft?: boolean;
}

/**
 * The text that a person sees in HTML, line by line, with "> " before the lines of quoted mail. What
 * is hidden stays out: spam hides words from the reader, newsletters pages of filler for previews.
 */
export function visibleText(html: string, options: VisibleTextOptions = {}): string {
  const defaults = { maxLength: Infinity, showsLinks: false, isDraft: false };
  const writer = new TextWriter({ ...defaults, ...options });
  readMarkup(html, writer);
  return writer.finish();
}

interface Link {
  readonly address: string;
  /** Where its text begins: the number of the line, and the place in it. */
  readonly row: number;
  readonly column: number;
}

class TextWriter implements MarkupReader {
  private readonly lines: string[] = [];
  private line = '';
  /** Kept apart: a look at the line itself would copy it every time it has grown. */
  private endsWithBlank = true;
  /** Where its words begin, behind the marks of quotes and lists. */
  private wordsStart = 0;
  private endsWithEmptyLine = false;
  /** Of the finished lines. */
  private length = 0;
  /** The element that hides what is being read, and how many of its kind are open in it. */
  private hiddenBy = '';
  private hidingDepth = 0;
  private preformatted = 0;
  /** For each open block quote, whether it quotes something. */
  private readonly quotes: boolean[] = [];
  private quoteDepth = 0;
  private readonly links: Link[] = [];
  private readonly listMarks = new ListMarks();
  /** Of a draft's line or cell, for as long as there is no word in it. */
  private indent = '';
  private isRaised = false;
  /** The cell of a draft's table that is being read, with the lines that end should more text follow in it. */
  private cell: { hasText: boolean; owedLines: number } | null = null;

  constructor(private readonly options: Required<VisibleTextOptions>) {}

  get isDone(): boolean {
    return this.length + this.line.length > this.options.maxLength;
  }

  text(raw: string): void {
    if (this.hiddenBy) return;
    const text = raw.includes('&') ? decodeHTML(raw) : raw;
    const uneven = this.options.isDraft ? UNEVEN_BLANKS_OF_DRAFT : UNEVEN_BLANKS;
    if (this.preformatted === 0) return this.write(text.replace(uneven, ' '));
    text.split('\n').forEach((line, index) => {
      if (index > 0) this.endLine();
      this.write(line);
    });
  }

  open(name: string, tag: string): void {
    if (this.hiddenBy && !this.endsHiding(name)) return;
    this.separate(name);
    if (this.options.isDraft) this.listMarks.open(name, tag);
    if (name === 'br') this.breakLine();
    else if (name === 'sup') this.isRaised = this.options.isDraft;
    else if (name === 'td' || name === 'th') this.openCell();
    if (VOID.has(name)) return;
    if (UNSEEN.has(name) || HIDES.test(tag)) {
      this.hiddenBy = name;
      this.hidingDepth = 1;
    } else if (name === 'pre') this.preformatted++;
    else if (name === 'blockquote') this.openQuote(this.options.isDraft || QUOTES.test(tag));
    else if (name === 'a' && this.options.showsLinks) this.openLink(tag);
  }

  close(name: string): void {
    if (this.hiddenBy) {
      if (name === this.hiddenBy && --this.hidingDepth === 0) this.hiddenBy = '';
      return;
    }
    if (name === 'a' && this.options.showsLinks) this.closeLink();
    if (name === 'td' || name === 'th' || name === 'table') this.cell = null;
    this.separate(name);
    if (this.options.isDraft) this.listMarks.close(name);
    if (name === 'pre' && this.preformatted > 0) this.preformatted--;
    else if (name === 'blockquote' && this.quotes.pop()) this.quoteDepth--;
  }

  finish(): string {
    this.endLine();
    return this.lines.join('\n').trimEnd().slice(0, this.options.maxLength);
  }

  /** A paragraph ends where the next block begins, whether it is closed or not. */
  private endsHiding(name: string): boolean {
    const isBlock = BLOCKS.has(name) || PARAGRAPHS.has(name);
    if (this.hiddenBy === 'p' && isBlock) this.hiddenBy = '';
    else if (this.hiddenBy === name) this.hidingDepth++;
    return !this.hiddenBy;
  }

  /** An empty cell of a spreadsheet holds a line that nobody sees. */
  private breakLine(): void {
    if (!this.cell) this.endLine();
    else if (this.cell.hasText) this.cell.owedLines++;
  }

  /** The cells of a row stand side by side. */
  private openCell(): void {
    this.cell = null;
    this.indent = '';
    this.write(' ');
    if (this.options.isDraft) this.cell = { hasText: false, owedLines: 0 };
  }

  private write(written: string): void {
    const text = this.options.isDraft ? this.drafted(written) : written;
    if (this.cell && text.trim() !== '') {
      const { hasText, owedLines } = this.cell;
      this.cell = { hasText: true, owedLines: 0 };
      for (let line = 0; hasText && line < owedLines; line++) this.endLine();
    }
    const isDoubled = this.endsWithBlank && this.preformatted === 0 && text.startsWith(' ');
    const added = isDoubled ? text.slice(1) : text;
    if (added === '') return;
    if (this.line === '') {
      this.line = this.quoteMarks() + this.listMarks.beforeLine();
      this.wordsStart = this.line.length;
    }
    this.line += added;
    this.endsWithBlank = added.endsWith(' ');
  }

  /**
   * What is to be written of a draft's text. Blanks that do not break count once a word follows: many programs put
   * one into each empty line.
   */
  private drafted(text: string): string {
    const hasWords = this.cell ? this.cell.hasText : this.line !== '';
    if (text.trim() === '') {
      if (hasWords) return text;
      const indent = this.indent + text;
      this.indent = this.preformatted > 0 ? indent : indent.replace(/^ +/, '');
      return '';
    }
    const { indent, isRaised } = this;
    this.indent = '';
    this.isRaised = false;
    return indent + (isRaised && FIRST_DIGIT.test(text) ? '^' : '') + text;
  }

  private quoteMarks(): string {
    return '> '.repeat(Math.min(this.quoteDepth, DEEPEST_QUOTE));
  }

  private openQuote(isQuote: boolean): void {
    this.quotes.push(isQuote);
    if (isQuote) this.quoteDepth++;
  }

  private openLink(tag: string): void {
    const [, quoted, apostrophed] = LINK.exec(tag) ?? [];
    const address = decodeHTML(quoted ?? apostrophed ?? '').trim();
    this.links.push({ address, row: this.lines.length, column: this.line.length });
  }

  private closeLink(): void {
    const { address, row, column } = this.links.pop() ?? { address: '', row: 0, column: 0 };
    const start = Math.max(column, this.wordsStart);
    const label = row === this.lines.length ? this.line.slice(start).trim() : '';
    const isShown = label === '' || address.includes(label);
    if (!isShown && /^(?:https?|mailto):/i.test(address)) this.write(` <${address}>`);
  }

  private separate(name: string): void {
    const isParagraph = PARAGRAPHS.has(name);
    if (!isParagraph && !BLOCKS.has(name)) return;
    this.indent = '';
    if (this.cell && LINES_OF_CELLS.has(name)) {
      this.cell.owedLines = Math.max(this.cell.owedLines, isParagraph ? 2 : 1);
      return;
    }
    if (this.line !== '') this.endLine();
    if (isParagraph && this.lines.length > 0 && !this.endsWithEmptyLine) {
      this.endLine();
    }
  }

  private endLine(): void {
    this.endsWithEmptyLine = this.line.trimEnd() === '';
    // An empty line without marks would part a quote in two.
    const isWithinQuote = this.endsWithEmptyLine && this.options.isDraft;
    const line = (isWithinQuote ? this.quoteMarks() : this.line)
      .trimEnd()
      .replaceAll(NO_BREAK_SPACE, ' ');
    this.lines.push(line);
    this.length += line.length + 1;
    this.line = '';
    this.indent = '';
    this.endsWithBlank = true;
  }
}

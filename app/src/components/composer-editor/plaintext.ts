/** The rules of plain-text mail: short lines, and ">" before what is quoted. */

export const ZERO_WIDTH_SPACE = '\u200b';

/** A line break that wrapping has put in, and takes out again. The ones that people type stay. */
export const SOFT_NEWLINE = `\n${ZERO_WIDTH_SPACE}`;

const DEFAULT_LINE_WIDTH = 72;

/** Without its marks. Mail that was wrapped by others keeps its lines, however often it is quoted. */
export const QUOTED_LINE_WIDTH = 100;

const QUOTE_PREFIX = /^>+ /;

export interface SelectedText {
  readonly value: string;
  readonly selectionStart: number;
  readonly selectionEnd: number;
}

/** In these scripts a line ends anywhere, and not only where there happens to be a blank. */
const WITHOUT_BLANKS = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u;

/** Quotes a text once more. It then begins with an empty line. */
export function deepenPlaintextQuote(text: string): string {
  // Only the blank behind a mark belongs to the quote. Others are indents, of code and tables.
  return `\n${text}`.replace(/\n(?:(>+) ?)?/g, '\n$1> ');
}

export function wrapPlaintext(text: string, lineWidth = DEFAULT_LINE_WIDTH): string {
  const selected = { value: text, selectionStart: 0, selectionEnd: 0 };
  return wrapPlaintextWithSelection(selected, lineWidth).value;
}

/** Wraps a text, also one that has been wrapped before, and takes its selection along. */
export function wrapPlaintextWithSelection(
  { value, selectionStart, selectionEnd }: SelectedText,
  lineWidth = DEFAULT_LINE_WIDTH,
): SelectedText {
  const text = new WrappedText(lineWidth, [selectionStart, selectionEnd]);
  text.mayBreak = !WITHOUT_BLANKS.test(lineAt(value, 0));
  for (let offset = 0; offset < value.length; offset++) {
    text.passOffset(offset);
    const character = value[offset]!;
    if (value.startsWith(SOFT_NEWLINE, offset)) text.addSoftBreak();
    else if (character === '\n') {
      text.endLine();
      text.mayBreak = !WITHOUT_BLANKS.test(lineAt(value, offset + 1));
    } else if (character === ' ') text.startWord();
    else if (character === ZERO_WIDTH_SPACE) offset += text.repeatedPrefix(value, offset + 1);
    else text.word += character;
  }
  text.endWord();
  const [start, end] = text.selection();
  return { value: text.value, selectionStart: start!, selectionEnd: end! };
}

/** As somebody has typed it, with the soft breaks in it. */
function lineAt(value: string, start: number): string {
  let end = value.indexOf('\n', start);
  while (end >= 0 && value.startsWith(SOFT_NEWLINE, end)) end = value.indexOf('\n', end + 1);
  return value.slice(start, end < 0 ? undefined : end);
}

class WrappedText {
  /** Whether its present line may be broken. */
  mayBreak = true;
  /** With the space before it. */
  word = '';
  private line = '';
  /** All lines before it, with their ends: put together only once, as long texts have thousands. */
  private readonly lines: string[] = [];
  private lineStart = 0;
  private readonly found: (number | undefined)[];

  constructor(
    private readonly lineWidth: number,
    private readonly wanted: readonly number[],
  ) {
    this.found = wanted.map(() => undefined);
  }

  get value(): string {
    return this.lines.join('') + this.line;
  }

  private get length(): number {
    return this.lineStart + this.line.length;
  }

  passOffset(offset: number) {
    this.wanted.forEach((wanted, index) => {
      if (wanted <= offset) this.found[index] ??= this.length + this.word.length;
    });
  }

  selection(): number[] {
    return this.found.map(offset => offset ?? this.length);
  }

  startWord() {
    this.endWord();
    this.word = ' ';
  }

  /** Before a word that was too long for any line there was no space. */
  addSoftBreak() {
    if (this.word || this.line) this.startWord();
  }

  endLine() {
    this.endWord();
    this.startLine('\n', '');
  }

  private startLine(lineBreak: string, line: string) {
    this.lines.push(this.line + lineBreak);
    this.lineStart = this.length + lineBreak.length;
    this.line = line;
  }

  /** How much of the text only repeats the prefix of its line, because it stood on a soft one. */
  repeatedPrefix(value: string, offset: number): number {
    const prefix = this.prefix();
    return value.startsWith(prefix, offset) ? prefix.length : 0;
  }

  endWord() {
    const { word, length } = this;
    const prefix = this.prefix();
    this.word = '';
    const width = prefix
      ? prefix.length + Math.max(QUOTED_LINE_WIDTH, this.lineWidth)
      : this.lineWidth;
    const trimmed = word.replace(/^ +| +$/g, '');
    const isTooLong = prefix.length + trimmed.length > width;
    // A long address fits on no line, and would only leave the one before it short or empty.
    if (!this.mayBreak || isTooLong || this.line.length + word.length <= width) {
      this.line += word;
      return;
    }
    // A word that looks like the prefix would be taken for it the next time.
    const isQuoted = !word.trim().startsWith('>') || trimmed === prefix.trimEnd();
    this.startLine(SOFT_NEWLINE, (isQuoted ? prefix : '') + trimmed);
    const moved = this.length - length - word.length;
    this.found.forEach((offset, index) => {
      if (offset && offset > length && offset <= length + word.length) {
        this.found[index] = offset + moved;
      }
    });
  }

  private prefix(): string {
    return QUOTE_PREFIX.exec(this.line + this.word)?.[0] ?? '';
  }
}

export function convertPlaintextToHTML(plain: string): string {
  const element = document.createElement('div');
  element.style.whiteSpace = 'pre-wrap';
  plain.split(/\r\n|\r|\n/).forEach((line, index) => {
    if (index > 0) element.append(document.createElement('br'));
    element.append(line);
  });
  return element.outerHTML;
}

/** Where the quoted part of a reply begins, with the lines that announce it. */
const QUOTE_START = /^On [A-Za-z0-9]+|\n> |-------/m;

export function endOfReplyText(text: string): number {
  const quote = QUOTE_START.exec(text);
  return quote ? text.slice(0, quote.index).replace(/\n+$/, '').length : text.length;
}

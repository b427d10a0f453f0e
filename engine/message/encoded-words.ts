import { textOfBytes } from './charset';
import { decodeBase64, decodeQuotedPrintable } from './transfer-encoding';

/** `=?charset*language?B or Q?`, the head of an encoded word (RFC 2047, RFC 2231). */
const HEAD = /=\?([\w:.+-]{1,60})(?:\*[\w-]{0,60})?\?([BbQq])\?/y;

interface Word {
  readonly start: number;
  readonly end: number;
  readonly charset: string;
  readonly isBase64: boolean;
  readonly text: string;
}

/** The text of a header value, its encoded words decoded. Anything malformed stays as it stands. */
export function decodeWords(value: string): string {
  return replaceWords(value, text => text);
}

/** Like `decodeWords`, with `substitute` putting something else in the place of each decoded text. */
export function replaceWords(value: string, substitute: (text: string) => string): string {
  if (!value.includes('=?')) return value;
  let result = '';
  let position = 0;
  for (const run of runsOf(wordsIn(value), value)) {
    result += value.slice(position, run[0].start) + substitute(textOfRun(run));
    position = run[run.length - 1].end;
  }
  return result + value.slice(position);
}

function wordsIn(value: string): Word[] {
  const words: Word[] = [];
  let start = value.indexOf('=?');
  while (start !== -1) {
    HEAD.lastIndex = start;
    const head = HEAD.exec(value);
    if (!head) {
      start = value.indexOf('=?', start + 2);
      continue;
    }
    const textStart = HEAD.lastIndex;
    const textEnd = value.indexOf('?=', textStart);
    if (textEnd === -1) break;
    words.push({
      start,
      end: textEnd + 2,
      charset: head[1],
      isBase64: head[2].toUpperCase() === 'B',
      text: value.slice(textStart, textEnd),
    });
    start = value.indexOf('=?', textEnd + 2);
  }
  return words;
}

/** Words with nothing but blanks between them make one text; the blanks are no part of it. */
function runsOf(words: readonly Word[], value: string): Word[][] {
  const runs: Word[][] = [];
  let previous: Word | undefined;
  for (const word of words) {
    const isNext = previous && value.slice(previous.end, word.start).trim() === '';
    if (isNext) runs[runs.length - 1].push(word);
    else runs.push([word]);
    previous = word;
  }
  return runs;
}

/** Mailers cut texts anywhere, also inside a character: its bytes are joined before decoding. */
function textOfRun(words: readonly Word[]): string {
  let text = '';
  for (let i = 0; i < words.length;) {
    const charset = words[i].charset.toLowerCase();
    let end = i + 1;
    while (end < words.length && words[end].charset.toLowerCase() === charset) end++;
    text += textOfBytes(bytesOf(words.slice(i, end)), charset);
    i = end;
  }
  return text;
}

function bytesOf(words: readonly Word[]): Buffer {
  const pieces: Buffer[] = [];
  let base64 = '';
  for (const { isBase64, text } of words) {
    if (isBase64) {
      // The next word may go on in the middle of a group.
      base64 += text;
      continue;
    }
    pieces.push(
      decodeBase64(base64),
      decodeQuotedPrintable(Buffer.from(text.replaceAll('_', ' '))),
    );
    base64 = '';
  }
  pieces.push(decodeBase64(base64));
  return Buffer.concat(pieces);
}

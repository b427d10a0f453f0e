/** Longer than any address, and short enough to be measured at once. */
const LONGEST_WORD = 2500;
/** For a text that is made of long words, which may stand in a column as narrow as a letter. */
const LONGEST_OF_MANY = 300;
const MOST_LETTERS = 10_000;

const WITHOUT_LINES = 'style, textarea, title';

/** Lines end anywhere between the signs of the Far East. */
const LONG_WORDS = new RegExp(
  String.raw`(?<![^\s\u2e80-\uffff])[^\s\u2e80-\uffff]{${LONGEST_OF_MANY},}`,
  'g',
);

/** Never between a letter and its accent. */
const piecesOf = (longest: number) => new RegExp(String.raw`\s+|\S{1,${longest}}\p{M}*`, 'gu');

/**
 * Lets lines end within words of many pages. The time that the browser takes to measure one grows with the square of its
 * length, and few elements in it part anything for sure: a style can put paragraphs into one line. A `<wbr>` is not
 * copied along with a long key.
 */
export function partLongWords(body: Element): void {
  const walker = body.ownerDocument.createTreeWalker(body);
  const pieces: (Text | null)[] = [];
  let words = '';
  while (walker.nextNode()) {
    const node = walker.currentNode;
    // Mail is cleaned again when it is quoted, and each time an answer is saved.
    if (node.nodeName === 'WBR') pieces.push(null);
    if (node.nodeName === 'WBR' || node.nodeName === 'BR') words += ' ';
    if (node.nodeType !== node.TEXT_NODE || node.parentElement!.matches(WITHOUT_LINES)) continue;
    pieces.push(node as Text);
    words += (node as Text).data;
  }
  const letters = (words.match(LONG_WORDS) ?? []).reduce((sum, word) => sum + word.length, 0);
  const longest = letters > MOST_LETTERS ? LONGEST_OF_MANY : LONGEST_WORD;
  let length = 0;
  for (const text of pieces) length = text ? partText(text, length, longest) : 0;
}

/** @returns how long the word is that may go on in the next text */
function partText(whole: Text, before: number, longest: number): number {
  let text = whole;
  let start = 0;
  let length = before;
  for (const { 0: piece, index } of whole.data.matchAll(piecesOf(longest))) {
    length = piece.trim() ? length + piece.length : 0;
    // With its last accents, a piece that begins the word may be longer: before it, a line can end already.
    if (length <= longest || length === piece.length) continue;
    text = text.splitText(index - start);
    text.before(text.ownerDocument.createElement('wbr'));
    start = index;
    length = piece.length;
  }
  return length;
}

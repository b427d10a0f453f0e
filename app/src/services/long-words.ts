/** Far longer than any address, and short enough to be measured at once. */
const LONGEST_WORD = 2500;

const PIECE = new RegExp(String.raw`\s+|\S{1,${LONGEST_WORD}}`, 'g');

/**
 * Lets lines end within words of many pages. The time that the browser takes to measure one grows with the square of its
 * length, and no element in it parts anything for sure: a style can put paragraphs into one line. A `<wbr>` is not copied
 * along with a long key.
 */
export function partLongWords(body: Element): void {
  const walker = body.ownerDocument.createTreeWalker(body);
  const nodes: Node[] = [];
  while (walker.nextNode()) nodes.push(walker.currentNode);
  let length = 0;
  for (const node of nodes) {
    // Mail is cleaned again when it is quoted, and each time an answer is saved.
    if (node.nodeName === 'WBR') length = 0;
    if (node.nodeType === node.TEXT_NODE) length = partText(node as Text, length);
  }
}

/** @returns how long the word is that may go on in the next text */
function partText(whole: Text, before: number): number {
  if (whole.parentElement!.matches('style, textarea, title')) return before;
  let text = whole;
  let start = 0;
  let length = before;
  for (const { 0: piece, index } of whole.data.matchAll(PIECE)) {
    length = piece.trim() ? length + piece.length : 0;
    if (length <= LONGEST_WORD) continue;
    text = text.splitText(index - start);
    text.before(text.ownerDocument.createElement('wbr'));
    start = index;
    length = piece.length;
  }
  return length;
}

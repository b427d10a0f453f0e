import { DOMWalkers } from '../utils/dom-walkers';
import { isText } from './quoted-html/node-text';

/** No line begins behind a U+2028: with the flag for lines, each of a long row would be tried. */
const BEGINNING = /(?:^|\n)[^\S\n]*On \S/i;

const BLOCKS =
  'address, article, blockquote, body, center, dd, div, dt, h1, h2, h3, h4, h5, h6, li, p, pre, section, table, td, th';

/** Nobody is introduced after a whole sentence. A title or an initial ends in a full stop, too. */
const END_OF_SENTENCE = /\p{Ll}{2}[.!?]\s+\p{Lu}/u;

/**
 * Finds the line "On Monday, Ann Lee wrote:" that is left at the end when the quotation below it has
 * been taken away. Names and addresses in it are often links, so it may consist of several nodes.
 */
export function quoteStringDetector(document: Document): Node[] {
  const nodes: Node[] = [];
  let end: Text | null = null;
  for (const node of DOMWalkers.walkBackwards(document)) {
    const text = isText(node) ? node : null;
    if (!end) {
      if (!text?.data.trim()) continue;
      if (!/wrote:\s*$/i.test(text.data) || END_OF_SENTENCE.test(text.data)) return [];
      if (BEGINNING.test(text.data)) return [text];
      end = text;
      nodes.push(text);
      continue;
    }
    // Without its beginning, all that stands above would be taken for a part of the line.
    if (isBeyondLine(node, end)) break;
    nodes.push(node);
    if (text && BEGINNING.test(text.data)) return nodes;
  }
  return end && isLineBelowOthers(end, nodes) ? [end] : [];
}

/** Or it may be all that the person says: "As Goethe wrote:". */
function isLineBelowOthers(end: Text, nodes: readonly Node[]): boolean {
  const lineBreak = nodes.findIndex(({ nodeName }) => nodeName === 'BR');
  const line = lineBreak === -1 ? nodes : nodes.slice(0, lineBreak);
  const isWhole = line.every(node => node === end || !isText(node) || !node.data.trim());
  return isWhole && end.data.trim() !== end.ownerDocument.body.textContent!.trim();
}

/** Whether a node stands in another paragraph than the end of the line, or above an empty line. */
function isBeyondLine(node: Node, end: Text): boolean {
  const paragraph = blockOf(end);
  if (isText(node)) return node.data.trim() !== '' && blockOf(node) !== paragraph;
  if (node.nodeName === 'BR') return node.previousSibling?.nodeName === 'BR';
  return node === paragraph;
}

const blockOf = (text: Text) => text.parentElement?.closest(BLOCKS);

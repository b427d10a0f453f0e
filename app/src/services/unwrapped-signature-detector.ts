import { DOMWalkers } from '../utils/dom-walkers';
import { withoutBlanks } from './quoted-html/node-text';

/**
 * Some mail programs repeat the signature of the quoted message below the quotation.
 *
 * @returns everything below the last quotation, if all of it stands in there too
 */
export function unwrappedSignatureDetector(
  document: Document,
  quoteElements: readonly Node[],
): Node[] {
  const quotation = lastQuotation(document, new Set(quoteElements));
  if (!quotation) return [];
  const below = nodesAfter(quotation);
  const text = withoutBlanks(below.map(node => node.textContent ?? '').join(''));
  return text && endsLineOf(quotation, text) ? below : [];
}

/** A signature ends a line. Short answers often repeat a word of the question, or a part of one. */
function endsLineOf(quotation: Node, text: string): boolean {
  const wordStarts = new Set<number>();
  const lineEnds = new Set<number>();
  let quoted = '';
  for (const node of DOMWalkers.walk(quotation, NodeFilter.SHOW_TEXT)) {
    for (const line of node.nodeValue!.split('\n')) {
      for (const word of line.match(/\S+/g) ?? []) {
        wordStarts.add(quoted.length);
        quoted += word;
      }
      lineEnds.add(quoted.length);
    }
  }
  const start = quoted.lastIndexOf(text);
  return wordStarts.has(start) && lineEnds.has(start + text.length);
}

function lastQuotation(document: Document, quoteElements: ReadonlySet<Node>): Node | null {
  if (quoteElements.size === 0) return null;
  for (const node of DOMWalkers.walkBackwards(document)) {
    const found = [node, node.previousSibling].find(each => each && quoteElements.has(each));
    if (found) return found;
  }
  return null;
}

function nodesAfter(node: Node): Node[] {
  const nodes: Node[] = [];
  for (let level: Node | null = node; level; level = level.parentNode) {
    for (let next = level.nextSibling; next; next = next.nextSibling) nodes.push(next);
  }
  return nodes;
}

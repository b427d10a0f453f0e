import { Node, type Descendant } from 'slate';
import { isBlock, type EditorElement } from '../document-model';
import { stringData } from '../editor-plugin';
import { deepenPlaintextQuote } from '../plaintext';
import { isQuoteNode } from '../quoted-text';

/** The words of a document, with ">" before quoted lines. */
export function writePlainText(blocks: readonly Descendant[]): string {
  return blocks.map(textOf).join('\n');
}

function textOf(node: Descendant): string {
  if (!isBlock(node)) return Node.string(node);
  if (node.type === 'uneditable') return textOfHtml(stringData(node.data, 'html'));
  if (isQuoteNode(node)) return deepenPlaintextQuote(textOfContent(node));
  return textOfContent(node);
}

function textOfContent(block: EditorElement): string {
  return isBlock(block.children[0]) ? writePlainText(block.children) : Node.string(block);
}

function textOfHtml(html: string): string {
  const lines = html
    .replace(/<\/p ?>/g, '\n\n</p>')
    .replace(/<br ?\/? ?>/g, '\n')
    .replace(/<\/div ?>/g, '\n</div>');
  // Another document: nothing in it loads or runs.
  const { body } = new DOMParser().parseFromString(lines, 'text/html');
  return body.textContent!.replace(/\n{3,}/g, '\n\n').trim();
}

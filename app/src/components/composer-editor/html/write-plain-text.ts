import type { Descendant } from 'slate';
import { isBlock, type EditorElement } from '../document-model';
import { stringData } from '../editor-plugin';
import { characterOf } from '../emoji/emoji-names';
import { EMOJI_TYPE } from '../emoji/emoji-typing';
import { deepenPlaintextQuote } from '../plaintext';
import { isQuoteNode } from '../quoted-text';
import { VARIABLE_TYPE } from '../template-plugins';

/** The words of a document, with ">" before quoted lines. */
export function writePlainText(blocks: readonly Descendant[]): string {
  return blocks.map(textOf).join('\n');
}

function textOf(node: Descendant): string {
  if ('text' in node) return node.text;
  if (!isBlock(node)) return textOfInline(node);
  if (node.type === 'uneditable') return textOfHtml(stringData(node.data, 'html'));
  if (isQuoteNode(node)) return deepenPlaintextQuote(textOfContent(node));
  return textOfContent(node);
}

function textOfContent(block: EditorElement): string {
  if (isBlock(block.children[0])) return writePlainText(block.children);
  return block.children.map(textOf).join('');
}

/** They have no text that can be edited, and say something all the same. */
function textOfInline({ type, data }: EditorElement): string {
  const name = stringData(data, 'name');
  if (type === EMOJI_TYPE) return characterOf(name);
  return type === VARIABLE_TYPE ? name : '';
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

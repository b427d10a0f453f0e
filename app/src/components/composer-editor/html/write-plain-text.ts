import type { Descendant } from 'slate';
import { visibleText } from '../../../services/search/visible-text';
import { isBlock, VARIABLE_TYPE, type EditorElement } from '../document-model';
import { stringData } from '../editor-plugin';
import { characterOf } from '../emoji/emoji-names';
import { EMOJI_TYPE } from '../emoji/emoji-typing';
import { deepenPlaintextQuote } from '../plaintext';
import { isQuoteNode } from '../quoted-text';

/** The words of a document, with ">" before quoted lines. */
export function writePlainText(blocks: readonly Descendant[]): string {
  return blocks.map(textOf).join('\n');
}

function textOf(node: Descendant): string {
  if ('text' in node) return node.text;
  if (!isBlock(node)) return textOfInline(node);
  if (node.type === 'uneditable') {
    return visibleText(stringData(node.data, 'html'), { showsLinks: true, isDraft: true });
  }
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

import { Node } from 'slate';
import { isLeafBlock, type EditorElement } from './document-model';
import { isList } from './list-editing';

/** The text by which a block has its direction: of a list, the first item. */
export function leadingText(block: EditorElement): string {
  if (isList(block)) return Node.string(block.children[0]!);
  return isLeafBlock(block) ? Node.string(block) : '';
}

import { Node } from 'slate';
import { isLeafBlock, type EditorElement } from './document-model';
import { isList } from './list-editing';

const RIGHT_TO_LEFT =
  /^\P{L}*[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}]/u;

/** The text by which a block has its direction: of a list, the first item. */
export function leadingText(block: EditorElement): string {
  if (isList(block)) return Node.string(block.children[0]!);
  return isLeafBlock(block) ? Node.string(block) : '';
}

/** Whether the first letter is of a script that runs from right to left. */
export const isRightToLeft = (text: string) => RIGHT_TO_LEFT.test(text);

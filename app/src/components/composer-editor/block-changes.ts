import { Range } from 'slate';
import { ReactEditor } from 'slate-react';
import {
  DEFAULT_BLOCK,
  emptyBlock,
  isInline,
  isLeafBlock,
  isVoid,
  nodeIsEmpty,
  type EditorElement,
  type LiveEditor,
} from './document-model';
import { blocksAtFocus, focusBlock, type EditorValue } from './editor-value';
import { leaveVoid } from './leave-void';
import { keepNumbers } from './list-numbers';

export function isBlockTypeOrWithinType(
  value: Pick<EditorValue, 'children' | 'selection'>,
  type: string,
): boolean {
  return blocksAtFocus(value).some(block => block.type === type);
}

/** Changes the type of the selected lines, and leaves alone what lies around them. */
export function setBlockType(editor: LiveEditor, type: string): void {
  editor.setNodes({ type }, { match: node => isLeafBlock(node) && !isVoid(node) });
}

/**
 * Ends a quote at the caret: what follows in its paragraph becomes a plain line between the two halves
 * of the quote. Without one around the caret, the selected lines become quotes.
 */
export function toggleBlockTypeWithBreakout(editor: LiveEditor, type: string): void {
  if (!focusBlock(editor)) return;
  if (!isBlockTypeOrWithinType(editor, type)) return setBlockType(editor, type);
  editor.withoutNormalizing(() => {
    if (Range.isExpanded(editor.selection!)) editor.deleteFragment();
    const left = leaveVoid(editor);
    // Behind a table there is a new line already.
    if (!left || isInline(left)) editor.splitNodes({ match: isLeafBlock, always: true });
    // Its class may be what marks the line as quoted.
    const line = { match: isLeafBlock, at: editor.selection! };
    editor.setNodes({ type: DEFAULT_BLOCK }, line);
    editor.unsetNodes('data', line);
    // Whoever answers point by point speaks of these numbers.
    keepNumbers(editor, () => {
      while (isBlockTypeOrWithinType(editor, type)) editor.liftNodes({ match: isLeafBlock });
    });
  });
  ReactEditor.focus(editor);
}

export const CODE_TYPE = 'code';

export function toggleCode(editor: LiveEditor, isActive: boolean): void {
  if (!editor.selection) return;
  if (isActive || Range.isCollapsed(editor.selection)) {
    return setBlockType(editor, isActive ? DEFAULT_BLOCK : CODE_TYPE);
  }
  const code: EditorElement = { type: CODE_TYPE, children: [{ text: selectedCode(editor) }] };
  editor.withoutNormalizing(() => {
    editor.deleteFragment();
    const [rest, path] = editor.above<EditorElement>({ match: isLeafBlock })!;
    const emptied = nodeIsEmpty(rest) ? editor.pathRef(path) : null;
    editor.insertNodes([code, emptyBlock()], { select: true });
    if (emptied) editor.removeNodes({ at: emptied.unref()! });
  });
}

/** The selected lines without the indent that all of them have. */
function selectedCode(editor: LiveEditor): string {
  const lines = [...editor.nodes({ match: isLeafBlock })].map(([, path]) => {
    const part = Range.intersection(editor.range(path), editor.selection!);
    return part ? editor.string(part) : '';
  });
  if (lines[0] === '') lines.shift();
  if (lines.at(-1) === '') lines.pop();
  const indents = lines.filter(line => line.trim()).map(line => /^ */.exec(line)![0].length);
  const indent = Math.min(1000, ...indents);
  return lines.map(line => line.slice(indent)).join('\n');
}

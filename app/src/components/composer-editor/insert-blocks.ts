import { Node, Path, Range, type Descendant } from 'slate';
import { CODE_TYPE } from './block-changes';
import {
  DEFAULT_BLOCK,
  isBlock,
  isLeafBlock,
  isVoid,
  nodeIsEmpty,
  type EditorElement,
  type LiveEditor,
} from './document-model';
import { blocksAtFocus } from './editor-value';
import { makeRoomForText } from './leave-void';
import { isItem, isList } from './list-editing';
import { BLOCKQUOTE_TYPE } from './quoted-text';

/**
 * Takes in copied blocks as they are: a list stays a list. Only plain lines at either end go on with
 * the text around the caret.
 */
export function insertWholeBlocks(editor: LiveEditor): void {
  editor.insertFragment = fragment => {
    const blocks = withoutContainers(fragment as Descendant[]);
    if (blocks.length === 0 || !editor.selection) return;
    // By itself, so that the editor clears away what has lost its text before anything is joined to it.
    if (Range.isExpanded(editor.selection)) editor.deleteFragment();
    editor.withoutNormalizing(() => {
      makeRoomForText(editor);
      insertBlocks(editor, blocks);
    });
  };
}

const isPlain = (node: unknown) => isBlock(node) && node.type === DEFAULT_BLOCK;

/**
 * Without blocks around others that nobody sees, and items that have lost their list. The classes go too:
 * one of them would fold the text away as quoted.
 */
function withoutContainers(nodes: readonly Descendant[]): EditorElement[] {
  return (nodes as readonly EditorElement[]).flatMap(node => {
    if (!isPlain(node) && !isItem(node)) return node;
    const { children } = node;
    return isBlock(children[0]) ? withoutContainers(children) : { type: DEFAULT_BLOCK, children };
  });
}

/** The blocks in it that hold text, or are tables or pictures. */
function linesOf(block: EditorElement): EditorElement[] {
  const blocks = block.children.filter(isBlock);
  return blocks.length > 0 ? blocks.flatMap(linesOf) : [block];
}

function insertBlocks(editor: LiveEditor, blocks: readonly EditorElement[]) {
  const around = blocksAtFocus(editor);
  const target = around.at(-1)!;
  const lines = blocks.flatMap(linesOf);
  if (target.type === CODE_TYPE) {
    return editor.insertText(lines.map(line => Node.string(line)).join('\n'));
  }
  const [line] = lines;
  const item = around.at(-2);
  const isItemText = isItem(item) && item!.children[0] === target;
  const areItems = isItemText && blocks.length === 1 && isList(blocks[0]);
  const isPartOfLine =
    lines.length === 1 &&
    !isVoid(line!) &&
    !isLongCode(line!) &&
    // One more item, unless it is put between the words of another.
    !(areItems && isAtEdgeOfItem(editor));
  if (isPartOfLine && (isPlain(blocks[0]) || !nodeIsEmpty(target))) {
    return editor.insertNodes(line!.children, { select: true });
  }
  if (areItems) {
    return insertAtCaret(editor, blocks[0]!.children as EditorElement[], isItem);
  }
  const isQuoted = target.type === BLOCKQUOTE_TYPE;
  const asTarget = (block: EditorElement) =>
    isQuoted && isPlain(block) ? { ...block, type: BLOCKQUOTE_TYPE } : block;
  insertAtCaret(editor, blocks.map(asTarget), isLeafBlock);
}

function isAtEdgeOfItem(editor: LiveEditor): boolean {
  const { anchor } = editor.selection!;
  const [, path] = editor.above({ match: isItem })!;
  return editor.isStart(anchor, path) || editor.isEnd(anchor, path);
}

const isLongCode = (block: EditorElement) =>
  block.type === CODE_TYPE && Node.string(block).includes('\n');

/** Parts the line or the list item at the caret, which then stands behind what came between. */
function insertAtCaret(
  editor: LiveEditor,
  blocks: readonly EditorElement[],
  match: (node: unknown) => boolean,
) {
  editor.splitNodes({ match, always: true });
  const at = editor.above({ match })![1];
  const before = Path.previous(at);
  const last = [...Path.parent(at), at.at(-1)! + blocks.length - 1];
  const after = Path.next(last);
  editor.insertNodes([...blocks], { at });

  const lastLine = linesOf(blocks.at(-1)!).at(-1)!;
  // Also behind a table, where nobody could write.
  const isLineEnded = nodeIsEmpty(lastLine);
  const caret = editor.pointRef(isLineEnded ? editor.start(after) : editor.end(last));
  if (!isLineEnded) join(editor, after, last);
  else if (!isVoid(lastLine)) editor.removeNodes({ at: pathOfLastLine(editor, last) });
  join(editor, before, at);
  editor.select(caret.unref()!);
}

/** With all that lies around nothing else. Above it, other items of the same list may stand. */
function pathOfLastLine(editor: LiveEditor, path: Path): Path {
  const block = Node.get(editor, path) as EditorElement;
  if (linesOf(block).length === 1) return path;
  return pathOfLastLine(editor, [...path, block.children.length - 1]);
}

/** Closes the gap to what was there. When that is empty, it has made room. */
function join(editor: LiveEditor, present: Path, inserted: Path) {
  const [block, other] = [present, inserted].map(path => Node.get(editor, path) as EditorElement);
  const lines = linesOf(block!);
  if (lines.length === 1 && nodeIsEmpty(lines[0]!)) return editor.removeNodes({ at: present });
  // Who selects from the end of an item on means the line break, and not one more item.
  const [line, ...others] = linesOf(other!);
  const isBreak = isItem(other) && others.length === 0 && nodeIsEmpty(line!) && !isVoid(line!);
  if (isBreak) return editor.removeNodes({ at: inserted });
  // A quote of several lines holds blocks, and cannot go on with the text of one.
  if (!isLeafBlock(block) || !isLeafBlock(other)) return;
  if (isPlain(other) || other.type === block.type) {
    editor.mergeNodes({ at: Path.isBefore(present, inserted) ? inserted : present });
  }
}

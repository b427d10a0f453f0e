import { Node, Path, Range, type Descendant, type NodeEntry, type Point } from 'slate';
import { isComposing } from '../../platform/composing-keys';
import {
  DEFAULT_BLOCK,
  isBlock,
  isLeafBlock,
  type EditorElement,
  type LiveEditor,
} from './document-model';
import type { ComposerEditorPlugin } from './editor-plugin';
import { blocksAtFocus, type EditorValue } from './editor-value';
import { isQuoteNode } from './quoted-text';

export type ListType = 'ol_list' | 'ul_list';

const ITEM = 'list_item';

export const isList = (node: unknown) =>
  isBlock(node) && ['ol_list', 'ul_list'].includes(node.type);
export const isItem = (node: unknown) => isBlock(node) && node.type === ITEM;

/** Bulleted and numbered lists, whose items hold blocks. */
class ListEditing implements ComposerEditorPlugin {
  readonly onKeyDown: ComposerEditorPlugin['onKeyDown'] = (event, editor, next) => {
    const entry = currentItemEntry(editor);
    if (!entry || isComposing(event.nativeEvent)) return next();
    const [, path] = entry;
    if (event.key === 'Enter' && !event.shiftKey) {
      splitItem(editor);
    } else if (event.key === 'Tab') {
      if (event.shiftKey) outdentItem(editor, path);
      else indentItem(editor, path);
    } else if (event.key === 'Backspace' && isAtStartOf(editor, path)) {
      leaveList(editor, path);
    } else {
      return next();
    }
    event.preventDefault();
  };

  /** The innermost list around the caret. */
  getCurrentList(value: Pick<EditorValue, 'children' | 'selection'>): EditorElement | null {
    return blocksAtFocus(value).findLast(isList) ?? null;
  }

  getCurrentItem(value: Pick<EditorValue, 'children' | 'selection'>): EditorElement | null {
    return blocksAtFocus(value).findLast(isItem) ?? null;
  }

  /** Makes an item of each selected line. A list of the other kind changes its kind. */
  wrapInList(editor: LiveEditor, type: ListType): void {
    editor.withoutNormalizing(() => {
      if (this.getCurrentList(editor)) {
        editor.setNodes({ type }, { match: isList });
        return;
      }
      const lines = [...editor.nodes({ match: isLeafBlock })].map(([, path]) =>
        editor.pathRef(path),
      );
      for (const line of lines) {
        const path = line.unref()!;
        editor.wrapNodes({ type, children: [] }, { at: path });
        editor.wrapNodes({ type: ITEM, children: [] }, { at: [...path, 0] });
        if (Path.hasPrevious(path)) joinLists(editor, path);
      }
    });
  }

  /** Makes plain lines of the selected items. */
  unwrapList(editor: LiveEditor): void {
    editor.withoutNormalizing(() => {
      const items = [...editor.nodes({ match: isItem, mode: 'lowest' })];
      const refs = items.map(([, path]) => editor.pathRef(path));
      for (const ref of refs) releaseItem(editor, ref.unref()!);
    });
  }
}

export const EditListPlugin = new ListEditing();

/** A list item holds blocks, so that it can hold a further list. */
export function normalizeListItem(editor: LiveEditor, [node, path]: NodeEntry): boolean {
  if (!isItem(node)) return false;
  const { children } = node as EditorElement;
  if (children.length === 0 || isBlock(children[0])) return false;
  const isContent = (each: Node) => children.includes(each as Descendant);
  editor.wrapNodes({ type: DEFAULT_BLOCK, children: [] }, { at: path, match: isContent });
  return true;
}

/** With its list around it: the item whose text is selected from the first letter to the last. */
export function selectedItem(editor: LiveEditor): EditorElement | null {
  const entry = currentItemEntry(editor);
  if (!entry) return null;
  const [item, path] = entry as NodeEntry<EditorElement>;
  const [start, end] = Range.edges(editor.selection!);
  if (!editor.isStart(start, path) || !editor.isEnd(end, path)) return null;
  return { ...(Node.parent(editor, path) as EditorElement), children: [item] };
}

/** Takes the item there away when its text has gone. The outermost list keeps its last one. */
export function removeEmptyItem(editor: LiveEditor, place = editor.selection?.focus): void {
  const entry = itemEntryAt(editor, place);
  if (!entry || !isEmptyItem(entry[0] as EditorElement)) return;
  const [, path] = entry;
  const list = Path.parent(path);
  const isLast = (Node.get(editor, list) as EditorElement).children.length === 1;
  if (!isLast) editor.removeNodes({ at: path });
  else if (isItem(Node.parent(editor, list))) editor.removeNodes({ at: list });
}

/** Whether a whole list goes with what is selected, and not just the text of its items. */
export function isListSelected(editor: LiveEditor): boolean {
  const { selection } = editor;
  if (!selection || Range.isCollapsed(selection)) return false;
  const [start, end] = Range.edges(selection);
  const list = editor.above({ at: start, match: isList, mode: 'highest' });
  if (!list || !editor.isStart(start, list[1])) return false;
  if (!Path.isAncestor(list[1], end.path)) return true;
  // Who deletes the text of a single item goes on in it.
  if (Path.equals(start.path, end.path)) return false;
  const below = Node.getIf(editor, Path.next(list[1]));
  const isAllAboveQuote = editor.isStart(start, []) && (!below || isQuoteNode(below));
  return isAllAboveQuote && editor.isEnd(end, list[1]);
}

/** Whoever deletes a list together with more of the text would otherwise go on in an empty item of it. */
export function deleteWholeLists(editor: LiveEditor): void {
  const { deleteFragment } = editor;
  editor.deleteFragment = options => {
    const isWhole = isListSelected(editor);
    editor.withoutNormalizing(() => {
      deleteFragment(options);
      const item = isWhole && currentItemEntry(editor);
      if (item) releaseItem(editor, item[1]);
    });
  };
}

const currentItemEntry = (editor: LiveEditor) => itemEntryAt(editor, editor.selection?.focus);

/** Null for an item that somebody's HTML holds without a list. */
function itemEntryAt(editor: LiveEditor, place: Point | undefined): NodeEntry | null {
  if (!place || !editor.hasPath(place.path)) return null;
  const entry = editor.above({ at: place, match: isItem });
  return entry && isList(Node.parent(editor, entry[1])) ? entry : null;
}

const isAtStartOf = (editor: LiveEditor, path: Path) =>
  Range.isCollapsed(editor.selection!) && editor.isStart(editor.selection!.anchor, path);

function splitItem(editor: LiveEditor) {
  if (Range.isExpanded(editor.selection!)) editor.deleteFragment();
  // What was selected may have begun above the list, or in another item.
  const entry = currentItemEntry(editor);
  if (!entry) return editor.insertBreak();
  const [item, path] = entry as NodeEntry<EditorElement>;
  if (isEmptyItem(item)) return leaveList(editor, path);
  editor.splitNodes({ match: isItem, always: true });
}

function isEmptyItem(item: EditorElement): boolean {
  const [line, ...others] = item.children;
  if (Node.string(item) !== '' || others.length > 0 || !isLeafBlock(line)) return false;
  return line.children.length <= 1; // else there is a picture
}

/** One level up, or out of the outermost list. */
function leaveList(editor: LiveEditor, path: Path) {
  if (!outdentItem(editor, path)) editor.withoutNormalizing(() => releaseItem(editor, path));
}

function releaseItem(editor: LiveEditor, path: Path) {
  const item = editor.pathRef(path);
  editor.liftNodes({ at: path });
  editor.unwrapNodes({ at: item.unref()! });
}

/** Makes it part of the item above. */
function indentItem(editor: LiveEditor, path: Path) {
  if (!Path.hasPrevious(path)) return;
  editor.withoutNormalizing(() => {
    const above = Path.previous(path);
    const { type } = Node.parent(editor, path) as EditorElement;
    const { children } = Node.get(editor, above) as EditorElement;
    const last = children.at(-1);
    const list = [...above, isList(last) ? children.length - 1 : children.length];
    if (!isList(last)) editor.insertNodes({ type, children: [] }, { at: list });
    const { length } = (Node.get(editor, list) as EditorElement).children;
    editor.moveNodes({ at: path, to: [...list, length] });
  });
}

/** Returns whether there was a list further out. What stood below it in its list now belongs to it. */
function outdentItem(editor: LiveEditor, path: Path): boolean {
  const list = Path.parent(path);
  if (list.length === 0 || !isItem(Node.get(editor, Path.parent(list)))) return false;
  editor.withoutNormalizing(() => {
    const item = editor.pathRef(path);
    const hasFollowers = Node.has(editor, Path.next(path));
    editor.liftNodes({ at: path });
    if (hasFollowers) {
      const { length } = (Node.get(editor, item.current!) as EditorElement).children;
      editor.moveNodes({ at: Path.next(item.current!), to: [...item.current!, length] });
    }
    editor.liftNodes({ at: item.unref()! });
  });
  return true;
}

/** Lists of the same kind that follow each other count on. */
function joinLists(editor: LiveEditor, path: Path) {
  const [above, below] = [Path.previous(path), path].map(at => Node.get(editor, at));
  if (isList(above) && (above as EditorElement).type === (below as EditorElement).type) {
    editor.mergeNodes({ at: path });
  }
}

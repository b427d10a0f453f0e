import type { KeyboardEvent } from 'react';
import { Range } from 'slate';
import { IS_NODE_MAP_DIRTY } from 'slate-dom';
import { ReactEditor } from 'slate-react';
import { isInline, type LiveEditor } from './document-model';
import { makeRoomForText } from './leave-void';

/**
 * Takes over the caret from the page. The editor does that some times a second, and a key that
 * follows a click or a held arrow at once would act on the former place.
 */
export function syncSelection(editor: LiveEditor): void {
  if (ReactEditor.isComposing(editor) || IS_NODE_MAP_DIRTY.get(editor)) return;
  const selection = document.getSelection();
  if (!selection?.anchorNode || !ReactEditor.hasTarget(editor, selection.anchorNode)) return;
  const range = ReactEditor.toSlateRange(editor, selection, {
    exactMatch: false,
    suppressThrow: true,
  });
  if (range && !(editor.selection && Range.equals(range, editor.selection))) editor.select(range);
}

/** Three clicks on a line also bring the start of the next one, which would be deleted with it. */
export function syncSelectedLine(editor: LiveEditor): void {
  syncSelection(editor);
  const { selection } = editor;
  if (selection) editor.select(editor.unhangRange(selection, { voids: true }));
}

/** What a key is called whose letter comes by way of an input method. */
const COMPOSED_KEYS = ['Process', 'Dead', 'Unidentified'];

/**
 * Makes room for a letter after a click into a signature or a table, or a step onto an emoji. They take none, and the web
 * engine would drop it without a word. What is selected there stays so that it can be copied.
 */
export function leaveDrawnText(editor: LiveEditor, event: KeyboardEvent): void {
  const drawn = editor.selection && editor.void();
  if (drawn && isInline(drawn[0]) && isForText(event)) makeRoomForText(editor);
  const selection = document.getSelection();
  const element = selection?.anchorNode?.parentElement;
  if (!editor.selection || !element || element.isContentEditable) return;
  if (!ReactEditor.hasTarget(editor, element) || IS_NODE_MAP_DIRTY.get(editor)) return;
  if (!selection.isCollapsed && !isForText(event)) return;
  const { startContainer, startOffset } = ReactEditor.toDOMRange(editor, editor.selection);
  selection.collapse(startContainer, startOffset);
}

/** Whether the key writes, and does not move or change anything. */
export function isForText(event: KeyboardEvent): boolean {
  const isCommand = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph');
  return !isCommand && ([...event.key].length === 1 || COMPOSED_KEYS.includes(event.key));
}

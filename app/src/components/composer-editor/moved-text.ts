import type { DragEvent } from 'react';
import { Range } from 'slate';
import { ReactEditor } from 'slate-react';
import { isBlock, type LiveEditor } from './document-model';
import { removeEmptyItem, selectedItem } from './list-editing';

/** Names the editor that a text is dragged from. */
const DRAG_TYPE = 'application/x-quenby-drag';

const ids = new WeakMap<LiveEditor, string>();

export function noteDragged(editor: LiveEditor, data: DataTransfer): void {
  const id = ids.get(editor) ?? crypto.randomUUID();
  ids.set(editor, id);
  data.setData(DRAG_TYPE, id);
}

/**
 * Moves a text within its editor when a table or a signature is the last of it, or when it is all of a list's item.
 * The editor by itself would leave that, and add it once more where the text is dropped, or leave an empty item.
 *
 * @returns whether it was such a text
 */
export function moveText(editor: LiveEditor, event: DragEvent): boolean {
  const { dataTransfer } = event;
  const { selection: dragged } = editor;
  const isOwn = dataTransfer.getData(DRAG_TYPE) === ids.get(editor);
  if (!isOwn || !dragged || Range.isCollapsed(dragged)) return false;
  const last = editor.void({ at: Range.end(dragged) });
  const isWhole = last ? isBlock(last[0]) : selectedItem(editor) !== null;
  const place = ReactEditor.findEventRange(editor, event, { suppressThrow: true });
  if (!isWhole || !place || editor.void({ at: place })) return false;
  event.preventDefault();
  if (Range.includes(dragged, place.anchor)) return true;
  const target = editor.rangeRef(place);
  editor.select(dragged);
  editor.deleteFragment();
  removeEmptyItem(editor);
  editor.select(target.unref()!);
  ReactEditor.insertData(editor, dataTransfer);
  return true;
}

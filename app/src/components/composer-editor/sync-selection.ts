import { Range } from 'slate';
import { IS_NODE_MAP_DIRTY } from 'slate-dom';
import { ReactEditor } from 'slate-react';
import type { LiveEditor } from './document-model';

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

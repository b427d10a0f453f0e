import { ReactEditor } from 'slate-react';
import type { LiveEditor } from './document-model';

/** An input method keeps the last word to itself, and a message would leave without it. */
export function endComposition(editor: LiveEditor): void {
  if (!ReactEditor.isComposing(editor)) return;
  const element = ReactEditor.toDOMNode(editor, editor);
  // It hands the word over when the text loses the focus.
  element.blur();
  element.focus();
}

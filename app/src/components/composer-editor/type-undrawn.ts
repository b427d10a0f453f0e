import { IS_NODE_MAP_DIRTY } from 'slate-dom';
import type { LiveEditor } from './document-model';

/**
 * Takes a letter that is typed before the last change has been drawn. The web engine would put it into
 * the old text, whose parts are about to go, and the whole editor with them. Returns whether it did.
 */
export function typeIntoUndrawnText(editor: LiveEditor, event: InputEvent): boolean {
  if (event.inputType !== 'insertText' || !event.data || !IS_NODE_MAP_DIRTY.get(editor)) {
    return false;
  }
  event.preventDefault();
  editor.insertText(event.data);
  return true;
}

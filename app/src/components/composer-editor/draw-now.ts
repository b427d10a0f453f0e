import { flushSync } from 'react-dom';
import { EDITOR_TO_FORCE_RENDER, IS_NODE_MAP_DIRTY } from 'slate-dom';
import { ReactEditor } from 'slate-react';
import type { LiveEditor } from './document-model';

/** Draws a change that waits for it, for what needs the page as it will be. */
export function drawNow(editor: LiveEditor): void {
  if (!IS_NODE_MAP_DIRTY.get(editor) || ReactEditor.isComposing(editor)) return;
  flushSync(() => EDITOR_TO_FORCE_RENDER.get(editor)?.());
}

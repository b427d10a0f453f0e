import type { Point } from 'slate';
import type { LiveEditor } from './document-model';
import { endOfReply, isSignatureNode } from './quoted-text';
import { syncSelection } from './sync-selection';

/** Who wants to write on means the text above the signature, though that is what stands last. */
export function aboveSignature(editor: LiveEditor, point: Point): Point {
  const entry = editor.void({ at: point, mode: 'highest' });
  return entry && isSignatureNode(entry[0]) ? endOfReply(editor) : point;
}

/** After a click into the free room below everything, for which the web engine takes what is nearest. */
export function leaveSignature(editor: LiveEditor): void {
  syncSelection(editor);
  const { selection } = editor;
  if (!selection) return;
  const point = aboveSignature(editor, selection.anchor);
  if (point !== selection.anchor) editor.select(point);
}

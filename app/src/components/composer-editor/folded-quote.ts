import { ReactEditor } from 'slate-react';
import type { EditorElement, LiveEditor } from './document-model';
import { isQuoteNode } from './quoted-text';

/** Whether it is a quote that the owner of the editor keeps out of sight. */
function isFolded(editor: LiveEditor, node: EditorElement): boolean {
  return isQuoteNode(node) && ReactEditor.toDOMNode(editor, node).getClientRects().length === 0;
}

/** The Delete key would draw its first line into the text above. */
export function leaveFoldedQuote(editor: LiveEditor): void {
  const { deleteForward } = editor;
  editor.deleteForward = unit => {
    const next = editor.selection && editor.after(editor.selection);
    // Only the outermost is there to be asked.
    const quote =
      next && editor.above<EditorElement>({ at: next, match: isQuoteNode, mode: 'highest' });
    if (!quote || !isFolded(editor, quote[0])) deleteForward(unit);
  };
}

/** All that the person sees. */
export function selectAll(editor: LiveEditor): void {
  const { children } = editor;
  const folded = children.findIndex(node => isFolded(editor, node as EditorElement));
  editor.select(folded > 0 ? editor.range([0], [folded - 1]) : []);
}

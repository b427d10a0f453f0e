import type { EditorElement, LiveEditor, NodeData } from './document-model';

/** Puts an inline without text at the caret, which then stands behind it. */
export function insertInline(editor: LiveEditor, type: string, data: NodeData): void {
  const inline: EditorElement = { type, data, children: [{ text: '' }] };
  editor.insertNodes(inline, { select: true });
  // Only there once the editor has put the document in order: text behind the inline.
  editor.move();
}

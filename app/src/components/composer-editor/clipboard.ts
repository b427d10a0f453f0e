import type { Descendant } from 'slate';
import { InlineStyleTransformer } from '../../services/inline-style-transformer';
import { SanitizeTransformer } from '../../services/sanitize-transformer';
import { convertFromHTML, convertToHTML, convertToPlainText } from './conversion';
import type { LiveEditor } from './document-model';
import { leaveVoid } from './leave-void';

/** Marks what was copied in one of our editors. Nobody else's documents would fit into ours. */
export const FRAGMENT_TYPE = 'application/x-quenby-fragment';

/** Puts clean HTML and text on the clipboard, and everything that only our editors understand. */
export function withClipboard(editor: LiveEditor): LiveEditor {
  editor.setFragmentData = data => {
    const children = editor.getFragment();
    if (children.length === 0) return;
    data.setData(FRAGMENT_TYPE, JSON.stringify(children));
    // A lone picture has no text, and means nothing elsewhere.
    const text = convertToPlainText({ children });
    if (!text) return;
    data.setData('text/html', convertToHTML({ children }));
    data.setData('text/plain', text);
  };
  editor.insertFragmentData = data => {
    const children = fragmentIn(data);
    if (children) editor.insertFragment(children);
    return children !== null;
  };
  return editor;
}

/** Any web page can offer one. What cannot be written as HTML would keep the draft from being saved. */
function fragmentIn(data: DataTransfer): Descendant[] | null {
  try {
    const children: Descendant[] = JSON.parse(data.getData(FRAGMENT_TYPE));
    convertToHTML({ children });
    return children;
  } catch {
    return null;
  }
}

/** Whether the selection lies in a table or a signature, where the web engine copies the text. */
export function isSelectionUneditable(): boolean {
  const selection = document.getSelection();
  return [selection?.anchorNode, selection?.focusNode].every(node =>
    node?.parentElement?.closest('.uneditable'),
  );
}

export function pasteHTML(editor: LiveEditor, data: DataTransfer): boolean {
  const html = data.getData('text/html');
  if (!html) return false;
  const { children } = convertFromHTML(withInlineStyles(SanitizeTransformer.runSync(html)));
  editor.insertFragment(children);
  leaveVoid(editor);
  return true;
}

function withInlineStyles(html: string): string {
  try {
    return InlineStyleTransformer.runSync(html);
  } catch {
    // Then it looks plainer, and says the same.
    return html;
  }
}

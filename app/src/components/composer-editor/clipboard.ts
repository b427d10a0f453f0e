import type { ClipboardEvent } from 'react';
import { Node, type Descendant, type PointRef } from 'slate';
import { InlineStyleTransformer } from '../../services/inline-style-transformer';
import { SanitizeTransformer } from '../../services/sanitize-transformer';
import { convertFromHTML, convertToHTML, convertToPlainText } from './conversion';
import {
  bringPictures,
  notePictures,
  withOwnPictures,
  type ReceivePicture,
} from './copied-pictures';
import {
  emptyBlock,
  isLeafBlock,
  isVoid,
  type EditorElement,
  type LiveEditor,
} from './document-model';
import { focusBlock } from './editor-value';
import { isList, removeEmptyItem, selectedItem } from './list-editing';
import { noteDragged } from './moved-text';
import { withoutOwnColors } from './own-colors';
import { notePasted } from './put-in-here';
import { isQuoteNode } from './quoted-text';
import { syncSelection } from './sync-selection';

/** Marks what was copied in one of our editors. Nobody else's documents would fit into ours. */
export const FRAGMENT_TYPE = 'application/x-quenby-fragment';

interface Cut {
  readonly editor: LiveEditor;
  readonly place: PointRef;
  readonly fragment: string;
}

/** Where the text that is on the clipboard was cut. It may be pasted into another draft. */
let lastCut: Cut | null = null;

/** Puts clean HTML and text on the clipboard, and everything that only our editors understand. */
export function withClipboard(editor: LiveEditor, receivePicture: ReceivePicture): LiveEditor {
  editor.setFragmentData = (data, gesture) => {
    if (gesture === 'drag') noteDragged(editor, data);
    const children = selectedBlocks(editor);
    if (children.length === 0) return;
    // Who cuts or drags all of an item moves the item, but who copies it may want its words.
    const isMoved = gesture === 'cut' || gesture === 'drag';
    const item = isMoved && selectedItem(editor);
    const fragment = JSON.stringify(item ? [item] : children);
    data.setData(FRAGMENT_TYPE, fragment);
    notePictures(data, fragment, editor.propsForPlugins.draft?.files);
    // A lone picture has no text, and means nothing elsewhere.
    const text = convertToPlainText({ children });
    if (!text) return;
    data.setData('text/html', convertToHTML({ children }));
    data.setData('text/plain', text);
  };
  editor.insertFragmentData = data => {
    const children = fragmentIn(data);
    if (!children) return false;
    editor.insertFragment(children);
    leaveCutItem(data.getData(FRAGMENT_TYPE));
    bringPictures(data, receivePicture, editor.propsForPlugins.draft?.files);
    return true;
  };
  editor.insertTextData = data => {
    const lines = data.getData('text/plain').split(/\r\n|\r|\n/);
    // In the format of the text around them, as if they were typed, but never a table for each line.
    const asBlock = (text: string) => ({
      ...emptyBlock(),
      children: [{ text, ...editor.getMarks() }],
    });
    if (lines.length === 1) editor.insertText(lines[0]!);
    else editor.insertFragment(lines.map(asBlock));
    return true;
  };
  return editor;
}

/** Without what lies around all of it: whoever copies a word of a quote or a list wants the word. */
function selectedBlocks(editor: LiveEditor): Descendant[] {
  let blocks = editor.getFragment();
  while (blocks.length === 1 && !isLeafBlock(blocks[0])) {
    const [{ children }] = blocks as [EditorElement];
    const [item] = children as EditorElement[];
    if (isList(blocks[0]) && (children.length > 1 || item!.children.length > 1)) return blocks;
    blocks = children;
  }
  const [line, ...others] = blocks;
  if (!isLeafBlock(line) || isVoid(line) || others.length > 0) return blocks;
  const isWhole = Node.string(line) === Node.string(focusBlock(editor)!);
  return isWhole && !isQuoteNode(line) ? blocks : [{ ...emptyBlock(), children: line.children }];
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

/** Whether nothing is selected, not even a picture: then the clipboard keeps what it has. */
function isCaret(editor: LiveEditor): boolean {
  return document.getSelection()?.isCollapsed === true && !editor.void();
}

/** Whether the editor has nothing to copy. */
export const hasNothingToCopy = (editor: LiveEditor): boolean =>
  isCaret(editor) || isSelectionUneditable();

/** Whether the selection lies in a table or a signature, where the web engine copies the text. */
function isSelectionUneditable(): boolean {
  const selection = document.getSelection();
  // Without any of its text the table is selected as a whole.
  if (!selection || selection.isCollapsed) return false;
  return [selection.anchorNode, selection.focusNode].every(node =>
    node?.parentElement?.closest('.uneditable'),
  );
}

/**
 * Takes away all that is selected. The editor by itself leaves a signature or a table at the end, which pasting
 * then brings once more. An emptied item of a list stays for what may be typed in its place.
 *
 * @returns whether that is all. The editor deals with pictures alone.
 */
export function cutText(editor: LiveEditor, event: ClipboardEvent): boolean {
  if (isCaret(editor)) return true;
  if (isSelectionUneditable()) return false;
  syncSelection(editor);
  const { selection } = editor;
  if (!selection || editor.string(selection) === '') return false;
  event.preventDefault();
  editor.setFragmentData(event.clipboardData, 'cut');
  editor.deleteFragment();
  lastCut?.place.unref();
  const place = editor.pointRef(editor.selection!.focus);
  lastCut = { editor, place, fragment: event.clipboardData.getData(FRAGMENT_TYPE) };
  return true;
}

/** What was cut stands elsewhere now: the item that it has left empty was moved. */
function leaveCutItem(pasted: string) {
  if (lastCut?.fragment !== pasted) return;
  const { editor, place } = lastCut;
  lastCut = null;
  const left = place.unref();
  if (left) removeEmptyItem(editor, left);
}

export function pasteHTML(
  editor: LiveEditor,
  data: DataTransfer,
  receivePicture?: ReceivePicture,
): boolean {
  const html = data.getData('text/html');
  if (!html) return false;
  const own = withOwnPictures(html, receivePicture);
  const clean = withoutOwnColors(SanitizeTransformer.runSync(own));
  const { children } = convertFromHTML(withInlineStyles(clean));
  notePasted(children);
  editor.insertFragment(children);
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

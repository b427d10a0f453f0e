/*
 * Turns the issues in the store into decorations of the editor's text, finds the one at the caret,
 * and writes a replacement over it. Results are kept by block key and used only while the block
 * still has the text that was checked. Their offsets count through the whole block and are
 * converted to points in its text nodes. Decorations of other kinds are carried over whenever the
 * grammar ones are replaced.
 */
import { Node, Path, Point, Range, type Descendant, type NodeEntry, type Text } from 'slate';
import { ReactEditor } from 'slate-react';
import type { LiveEditor } from '../document-model';
import type { EditorValue, TextDecoration } from '../editor-value';
import { grammarCheck, type GrammarIssue } from './grammar-store';

export const GRAMMAR_ERROR_MARK = 'grammar-error';

export const isGrammarDecoration = ({ mark }: TextDecoration) => mark.type === GRAMMAR_ERROR_MARK;

export const blockKeyOf = (editor: LiveEditor, block: Descendant) =>
  ReactEditor.findKey(editor, block).id;

/** Underlines what the store has found in texts that are still the same. */
export function applyGrammarDecorations(editor: LiveEditor, draftId: string): void {
  const { store } = grammarCheck;
  if (!store) return;
  const results = store.allErrorsForDraft(draftId);
  const found = editor.children.flatMap((block, index) => {
    const key = blockKeyOf(editor, block);
    const result = results.get(key);
    if (!result?.errors.length) return [];
    const text = Node.string(block);
    if (text === result.text) return decorationsOf(block, [index], result.errors);
    // Offsets of an older text would underline the wrong letters, so the block gets no underline
    // for now and its present text is queued.
    store.markDirty(draftId, key, text);
    return [];
  });
  const present = editor.decorations.filter(isGrammarDecoration);
  // Ranges alone are compared, in any order, so that an equal result does not set the decorations
  // again.
  const isSame =
    present.length === found.length &&
    found.every(each => present.some(other => Range.equals(each, other)));
  if (!isSame) replaceGrammarDecorations(editor, found);
}

export function replaceGrammarDecorations(
  editor: LiveEditor,
  decorations: readonly TextDecoration[],
): void {
  const others = editor.decorations.filter(each => !isGrammarDecoration(each));
  editor.setDecorations([...others, ...decorations]);
}

function decorationsOf(
  block: Descendant,
  path: Path,
  issues: readonly GrammarIssue[],
): TextDecoration[] {
  const texts = [...Node.texts(block)];
  return issues.flatMap(issue => {
    const range = rangeOf(issue, texts);
    if (!range) {
      const { ruleId, offset, length } = issue;
      const parts = texts.map(([{ text }, at]) => ({ at, length: text.length, text }));
      console.warn(
        `Grammar check: ${ruleId} at ${offset}, ${length} long, is not in "${Node.string(block)}"`,
        parts,
      );
      // Only this issue is dropped; the others of the block are still underlined.
      return [];
    }
    const { message, shortMessage, replacements, ruleId, category } = issue;
    const data = { message, shortMessage, replacements, ruleId, category };
    // Paths from `rangeOf` begin at the block, so the block's index goes in front: [0] in block 2
    // becomes [2, 0].
    const inDocument = (point: Point) => ({ ...point, path: [...path, ...point.path] });
    return {
      anchor: inDocument(range.anchor),
      focus: inDocument(range.focus),
      mark: { type: GRAMMAR_ERROR_MARK, data },
    };
  });
}

/** It begins at the start of a text rather than at the end of the one before. */
function rangeOf({ offset, length }: GrammarIssue, texts: NodeEntry<Text>[]): Range | null {
  const end = offset + length;
  let passed = 0;
  let anchor: Point | null = null;
  for (const [{ text }, path] of texts) {
    const next = passed + text.length;
    // With the texts "He " and "go home", offset 3 and length 2, the first text ends at 3, which
    // is not beyond the offset. The anchor is therefore offset 0 of the second text, and the
    // focus, with `end` at 5, is its offset 2.
    if (!anchor && next > offset) anchor = { path, offset: offset - passed };
    if (anchor && next >= end) return { anchor, focus: { path, offset: end - passed } };
    passed = next;
  }
  // The issue reaches beyond the end of the block's text.
  return null;
}

/** The issue at the caret, which may also stand right before or behind it. */
export function grammarDecorationAt({
  selection,
  decorations,
}: Pick<EditorValue, 'selection' | 'decorations'>): TextDecoration | undefined {
  if (!selection) return undefined;
  // Where two issues meet, such as 0 to 3 and 3 to 5 with the caret at 3, the later one in the
  // list wins.
  return decorations.findLast(
    each => isGrammarDecoration(each) && Range.includes(each, selection.anchor),
  );
}

export function applyReplacement(editor: LiveEditor, replacement: string): void {
  // Looked up at the time of the click, because the decorations may have changed since the button
  // or menu was made.
  const decoration = grammarDecorationAt(editor);
  if (!decoration) return;
  ReactEditor.focus(editor);
  // With the whole issue selected, the inserted text takes its place.
  editor.select({ anchor: decoration.anchor, focus: decoration.focus });
  editor.insertText(replacement);
}

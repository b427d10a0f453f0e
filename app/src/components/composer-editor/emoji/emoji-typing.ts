import { Range } from 'slate';
import type { LiveEditor } from '../document-model';
import type { EditorValue, TextDecoration } from '../editor-value';
import { insertInline } from '../insert-inline';
import { TextRun } from '../text-run';
import { getEmojiSuggestions } from './emoji-names';

export const EMOJI_TYPE = 'emoji';
export const EMOJI_TYPING_TYPE = 'emojitype';

/** A colon and the letters behind it, as long as they may become an emoji. */
export interface TypedEmoji {
  readonly typed: string;
  readonly suggestions: readonly string[];
  /** What Space or Enter will insert. */
  readonly picked: string | null;
}

const NOTHING_TYPED: TypedEmoji = { typed: '', suggestions: [], picked: null };

const LONGEST_WORD = 10;
const SHORTEST_SEARCHED_WORD = 3;

const isTypingMark = ({ mark }: TextDecoration) => mark.type === EMOJI_TYPING_TYPE;

/** The word that is being typed at the caret. */
export function typedEmojiAt({
  selection,
  decorations,
}: Pick<EditorValue, 'selection' | 'decorations'>): TypedEmoji | undefined {
  if (!selection) return undefined;
  return decorations.find(each => isTypingMark(each) && Range.includes(each, selection.focus))?.mark
    .data as TypedEmoji | undefined;
}

function setTypingMark(editor: LiveEditor, mark: TypedEmoji | null) {
  const others = editor.decorations.filter(each => !isTypingMark(each));
  if (!mark && others.length === editor.decorations.length) return;
  editor.setDecorations(mark ? [...others, decorationOf(editor, mark)] : others);
}

function decorationOf(editor: LiveEditor, mark: TypedEmoji): TextDecoration {
  const run = new TextRun(editor, editor.selection!.focus);
  // A word that has just begun has its colon.
  const length = Math.max(1, mark.typed.length);
  const range = run.rangeOf(run.offset - length, run.offset);
  return { ...range, mark: { type: EMOJI_TYPING_TYPE, data: { ...mark } }, grows: true };
}

/**
 * Behind a letter it belongs to the word: in German, "Lehrer:in" is one. Scripts without capital letters
 * mostly have no spaces between words either.
 */
const COLON = /(?<![\p{Lu}\p{Ll}\p{N}]):$/u;

/** Begins behind a colon, also one that was there before. */
export function startTyping(editor: LiveEditor): void {
  const { selection } = editor;
  if (selection && COLON.test(new TextRun(editor, selection.focus).before)) {
    setTypingMark(editor, NOTHING_TYPED);
  }
}

/** Looks again at what is typed, and offers what fits now. */
export function followTyping(editor: LiveEditor, last: TypedEmoji): TypedEmoji | null {
  const { before } = new TextRun(editor, editor.selection!.focus);
  const start = before.lastIndexOf(':');
  const typed = before.slice(start);
  if (start === -1 || typed.length > LONGEST_WORD) {
    setTypingMark(editor, null);
    return null;
  }
  const suggestions = suggestionsFor(typed);
  const picked = suggestions.includes(last.picked!) ? last.picked : (suggestions[0] ?? null);
  const next = { typed, suggestions, picked };
  updateEmojiMark(editor, last, next);
  return next;
}

function suggestionsFor(typed: string): readonly string[] {
  const word = typed.slice(1);
  // Times such as 10:30 are no names.
  const isTime = String(Number(word)) === word && word.length < SHORTEST_SEARCHED_WORD;
  return typed.length < SHORTEST_SEARCHED_WORD || isTime ? [] : getEmojiSuggestions(word);
}

export function updateEmojiMark(editor: LiveEditor, _mark: TypedEmoji, next: TypedEmoji): void {
  setTypingMark(editor, next);
}

/** Ends the typing; with a name, the emoji takes the place of the typed word. */
export function swapEmojiMarkFor(editor: LiveEditor, mark: TypedEmoji, name?: string | null): void {
  setTypingMark(editor, null);
  if (!name || !editor.selection) return;
  const run = new TextRun(editor, editor.selection.focus);
  run.delete(run.offset - mark.typed.length, run.offset);
  insertEmoji(editor, name);
}

export const insertEmoji = (editor: LiveEditor, name: string) =>
  insertInline(editor, EMOJI_TYPE, { name });

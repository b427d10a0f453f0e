/*
 * Shows a short list of emoji below the word being typed at the caret, and swaps the word for the
 * one that is pressed. The word and its suggestions come from the decorations in the editor's
 * value, while the place comes from the drawn DOM, so it is measured in an effect after rendering
 * and kept in state. Nothing is drawn until both are there.
 */
import { useEffect, useState } from 'react';
import { unzoomed } from '../../../platform/page-zoom';
import type { TopLevelProps } from '../editor-plugin';
import { onPress } from '../toolbar/press';
import { swapEmojiMarkFor, typedEmojiAt } from './emoji-typing';
import { ImageBasedEmoji } from './image-based-emoji';

const MAX_EMOJI_SUGGESTIONS = 6;
/** Keeps the list within the editor, before anybody knows how wide it becomes. */
const ASSUMED_WIDTH = 150;

interface Position {
  readonly left: number;
  readonly top: number;
}

/** The names that fit to the word at the caret, below that word. */
export function FloatingEmojiPicker({ editor, value }: TopLevelProps) {
  const [position, setPosition] = useState<Position | null>(null);
  const mark = value.isFocused ? typedEmojiAt(value) : undefined;
  const isWanted = Boolean(mark?.suggestions.length);

  // Measured when the word is drawn and the caret is in it.
  useEffect(() => {
    const next = isWanted ? positionBelowWord() : null;
    // Keeping the old object when both numbers agree lets React skip a further render after each
    // new value.
    setPosition(last => (last?.left === next?.left && last?.top === next?.top ? last : next));
  }, [isWanted, value]);

  if (!mark || !isWanted || !position) return null;
  return (
    <div className="emoji-picker" style={{ position: 'absolute', ...position }}>
      {shownSuggestions(mark.suggestions, mark.picked).map(name => (
        <button
          key={name}
          type="button"
          className={name === mark.picked ? 'btn btn-icon emoji-option' : 'btn btn-icon'}
          {...onPress(() => swapEmojiMarkFor(editor, mark, name))}
        >
          <ImageBasedEmoji name={name} />
          {` :${name}`}
        </button>
      ))}
    </div>
  );
}

/** Some around the one that is picked. */
export function shownSuggestions(
  suggestions: readonly string[],
  picked: string | null,
): readonly string[] {
  const index = suggestions.indexOf(picked!);
  const last = Math.max(0, suggestions.length - MAX_EMOJI_SUGGESTIONS);
  // Two names stay in front of the picked one until the end is near. Of 10 names with index 5,
  // `last` is 4 and the list starts at 3; with index 9 it starts at 4, so that six are still
  // shown. A picked name that is not found has index -1 and starts at 0.
  const start = Math.min(last, index < 3 ? 0 : index - 2);
  return suggestions.slice(start, start + MAX_EMOJI_SUGGESTIONS);
}

function positionBelowWord(): Position | null {
  const selection = document.getSelection();
  if (!selection?.rangeCount) return null;
  const node = selection.getRangeAt(0).endContainer;
  const word = (node.parentElement ?? null)?.closest('[data-emoji-typing]');
  const area = word?.closest<HTMLElement>('.RichEditor-content');
  if (!word || !area) return null;
  const { left, bottom } = unzoomed(word.getBoundingClientRect());
  const origin = unzoomed(area.getBoundingClientRect());
  return {
    left: Math.min(left - origin.left, area.clientWidth - ASSUMED_WIDTH),
    top: bottom - origin.top,
  };
}

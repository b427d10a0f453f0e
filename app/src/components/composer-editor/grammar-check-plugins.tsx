/*
 * Ties the grammar check to the composer. The plugin passes changes and the start and end of
 * compositions on to the tracking, draws the marks as zigzag underlines, and adds the popover with
 * corrections. The store is handed in through `GrammarCheckPluginAPI` and kept in the shared
 * `grammarCheck` object, where the tracking, the decorations and the popover look it up each time
 * they need it; until it is set, no text is checked.
 */
import type { CSSProperties } from 'react';
import { stringData, type ComposerEditorPlugin } from './editor-plugin';
import { FloatingCorrectionPopover, showGrammarContextMenu } from './grammar/corrections';
import { GRAMMAR_ERROR_MARK } from './grammar/grammar-decorations';
import { grammarCheck, type GrammarCheckStore } from './grammar/grammar-store';
import {
  cleanupDraft,
  clearAllGrammarDecorations,
  endComposition,
  requestInitialCheckForDraft,
  startComposition,
  trackChange,
} from './grammar/grammar-tracking';

export type { GrammarCheckStore, GrammarIssue } from './grammar/grammar-store';
export {
  cleanupDraft,
  clearAllGrammarDecorations,
  GRAMMAR_ERROR_MARK,
  requestInitialCheckForDraft,
};

export function setGrammarCheckStore(store: GrammarCheckStore): void {
  grammarCheck.store = store;
}

/**
 * A check that still waits for its timer finds no store and stops. Underlines are not removed
 * here; that takes `clearAllGrammarDecorations`.
 */
export function clearGrammarCheckStore(): void {
  grammarCheck.store = null;
}

/** For the feature that checks texts; it cannot import the editor. */
export const GrammarCheckPluginAPI = {
  setGrammarCheckStore,
  clearGrammarCheckStore,
  cleanupDraft,
  clearAllGrammarDecorations,
  requestInitialCheckForDraft,
};

const COLOURS: Readonly<Record<string, string>> = {
  TYPOS: '#e74c3c',
  STYLE: '#f39c12',
  REDUNDANCY: '#f39c12',
};

const underlineColorForCategory = (category: string) => COLOURS[category] ?? '#3498db';

/** A fine zigzag, made of the slopes of four gradients. */
function underline(colour: string): CSSProperties {
  const slope = (angle: number, ...stops: number[]) => {
    // The stops are percentages along the gradient: 65, 80, 90 is transparent up to 65, has the
    // full colour at 80 and is transparent again from 90, which leaves one thin slanted line in
    // each tile.
    const [from, middle, to] = stops;
    const gradient = `linear-gradient(${angle}deg, transparent ${from}%, ${colour} ${middle}%, transparent ${to}%)`;
    // Each has a size of its own: without it, it would fill all the room behind the text.
    return `${gradient} left bottom / 8px 2px repeat-x`;
  };
  const slopes = [
    slope(45, 65, 80, 90),
    slope(135, 5, 15, 25),
    slope(135, 45, 55, 65),
    slope(45, 25, 35, 50),
  ];
  return { background: slopes.join(', ') };
}

const GrammarCheckPlugin: ComposerEditorPlugin = {
  onChange(editor, next) {
    trackChange(editor);
    next();
  },
  renderMark({ mark, children, targetIsHTML }, editor, next) {
    if (mark.type !== GRAMMAR_ERROR_MARK) return next();
    // The underline is for the screen only; HTML that is made from the document gets the bare
    // text.
    if (targetIsHTML) return children;
    return (
      <span
        className="grammar-error"
        data-grammar-error
        style={underline(underlineColorForCategory(stringData(mark.data, 'category')))}
        onContextMenu={event => {
          // Without these, the default menu would open as well, and handlers further out would
          // answer the same click.
          event.preventDefault();
          event.stopPropagation();
          if (editor) showGrammarContextMenu(editor, mark);
        }}
      >
        {children}
      </span>
    );
  },
  topLevelComponent: FloatingCorrectionPopover,
  rules: [],
  onCompositionStart(_event, editor, next) {
    startComposition(editor);
    next();
  },
  onCompositionEnd(_event, editor, next) {
    endComposition(editor);
    next();
  },
};

export default [GrammarCheckPlugin];

import { Node } from 'slate';
import { HistoryEditor } from 'slate-history';
import { ReactEditor } from 'slate-react';
import type { LiveEditor } from './document-model';

const PAUSE_MS = 1500;

const NAVIGATION_KEYS = new Set(
  'Home End ArrowLeft ArrowRight ArrowUp ArrowDown PageUp PageDown'.split(' '),
);

/**
 * Shows the marks of misspelled words only while nobody types: words that are not finished are always wrong.
 * Spelling stays checked meanwhile, since the web engine never comes back to a text that it has passed over. The
 * editor is not drawn again for it, which could take a selection back that has just been made.
 */
export class TypingPause {
  private isTyping = false;
  private frame = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly editor: LiveEditor) {}

  note({ key }: { readonly key: string }): void {
    if (NAVIGATION_KEYS.has(key)) return;
    if (!this.isTyping) {
      cancelAnimationFrame(this.frame);
      this.frame = requestAnimationFrame(() => this.set(true));
    }
    // Undoing must not take back all that was written since the last click, or the last pause.
    if (key === ' ' && isBehindSentence(this.editor)) this.endUndoStep();
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      this.set(false);
      this.endUndoStep();
    }, PAUSE_MS);
  }

  end(): void {
    cancelAnimationFrame(this.frame);
    clearTimeout(this.timer);
  }

  private endUndoStep() {
    HistoryEditor.setSplittingOnce(this.editor, true);
  }

  private set(isTyping: boolean) {
    this.isTyping = isTyping;
    ReactEditor.toDOMNode(this.editor, this.editor).classList.toggle('is-typing', isTyping);
  }
}

const END_OF_SENTENCE = /[.!?…]["'”’)]?$/;

function isBehindSentence(editor: LiveEditor): boolean {
  if (!editor.selection) return false;
  const { path, offset } = editor.selection.anchor;
  return END_OF_SENTENCE.test(Node.string(Node.get(editor, path)).slice(0, offset));
}

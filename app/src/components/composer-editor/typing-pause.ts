import { HistoryEditor } from 'slate-history';
import { ReactEditor } from 'slate-react';
import type { LiveEditor } from './document-model';

const PAUSE_MS = 1500;

const NAVIGATION_KEYS = new Set(
  'Home End ArrowLeft ArrowRight ArrowUp ArrowDown PageUp PageDown'.split(' '),
);

/**
 * Has spelling checked only while nobody types: words that are not finished are always wrong. It does
 * so without drawing the editor again, which could take a selection back that has just been made.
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
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      this.set(false);
      // Undoing must not take back all that was written since the last click.
      HistoryEditor.setSplittingOnce(this.editor, true);
    }, PAUSE_MS);
  }

  end(): void {
    cancelAnimationFrame(this.frame);
    clearTimeout(this.timer);
  }

  private set(isTyping: boolean) {
    this.isTyping = isTyping;
    const element = ReactEditor.toDOMNode(this.editor, this.editor);
    element.spellcheck = !isTyping && isSpellingChecked();
  }
}

export const isSpellingChecked = () => Boolean(AppEnv.config.get('core.composing.spellcheck'));

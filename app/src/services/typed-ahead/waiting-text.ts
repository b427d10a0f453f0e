import { hostOfWindow, isBrowser } from '../../platform/current-platform';
import { afterFrames } from '../../utils/after-frames';
import { ListenerList } from '../../utils/listener-list';
import { keepTyped } from './keep-typed';
import type { TypedText } from './typed-text';
import { TypingField } from './typing-field';

/** Where the composer is that takes the text. "On its way" is what another window still has for one of this. */
export type Place = 'this window' | 'other window' | 'on its way';

/**
 * By then no composer of this window will come for the text, unless the person types on. A sync engine that others
 * keep from its work may take most of that to save the draft.
 */
const LONGEST_SILENCE_MS = 30_000;

const TEXTS = 'input, textarea, [contenteditable]:not([contenteditable=false])';

const texts = new Set<WaitingText>();
const listeners = new ListenerList<[headerMessageId: string]>();

export const waitingTexts: ReadonlySet<WaitingText> = texts;

/** The text for a composer of this draft: the last one, if several of its composers are to come. */
export function waitingFor(headerMessageId: string, place?: Place): WaitingText | undefined {
  return [...texts].findLast(
    text => text.headerMessageId === headerMessageId && (!place || text.place === place),
  );
}

/** Tells of the drafts whose composers in this window are to take the text. Returns what ends the listening. */
export function onGiven(listener: (headerMessageId: string) => void): () => void {
  return listeners.add(listener);
}

/** Catches the keys from now on. Whoever makes the draft gives them to it. */
export function begin(): WaitingText {
  for (const text of texts) if (text.place !== 'other window') text.leave();
  return new WaitingText();
}

/** For a draft that is there already. Null for whoever writes elsewhere by now. */
export function beginUnlessWriting(): WaitingText | null {
  return document.activeElement?.matches(TEXTS) ? null : begin();
}

/** What the person types for one draft, from the wish to write it until its composer takes that. */
export class WaitingText {
  headerMessageId: string | null = null;
  place: Place = 'this window';
  /** There once the other window is ready for it. */
  handOver: ((typed: TypedText) => void) | null = null;
  private readonly field = new TypingField();
  /** The person writes something else by now. */
  private isLeft = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private tellTaken!: () => void;
  private readonly taking = new Promise<void>(resolve => (this.tellTaken = resolve));

  constructor() {
    texts.add(this);
    this.field.onInput(() => this.limitSilence());
  }

  /** Names the draft that the text is for. A composer that shows it already hears of that. */
  giveTo(headerMessageId: string, place: Place): void {
    if (!texts.has(this)) return;
    this.headerMessageId = headerMessageId;
    // A browser has all composers in the same page.
    this.place = isBrowser() ? 'this window' : place;
    if (this.isLeft) {
      void this.end();
      return;
    }
    this.takeInFormer();
    this.limitSilence();
    if (this.place === 'this window') listeners.tell(headerMessageId);
  }

  /** The next keys are for another draft. This one may still have to be made. */
  leave(): void {
    this.isLeft = true;
    if (this.headerMessageId) void this.end();
    else this.field.remove();
  }

  hasFocus(): boolean {
    return this.field.hasFocus();
  }

  /** Undefined when it has been taken already. */
  whenTaken(): Promise<void> | undefined {
    return texts.has(this) ? this.taking : undefined;
  }

  awaitsFirstKey(): boolean {
    return this.field.hasFocus() && this.field.isEmpty();
  }

  isInWord(): boolean {
    return this.field.isInWord;
  }

  afterWord(act: () => void): void {
    this.field.afterWord(act);
  }

  /** To whoever had it before this text. */
  giveFocusBack(): void {
    this.field.giveFocusBack();
  }

  putBefore(typed: TypedText): void {
    this.field.putBefore(typed);
    if (!this.isLeft) this.field.focus();
  }

  take(): TypedText {
    texts.delete(this);
    clearTimeout(this.timer);
    this.field.remove();
    this.tellTaken();
    return this.field.typed;
  }

  /** No composer of this window takes it. Resolves when it is where it is kept; undefined when it need not be. */
  end(): Promise<void> | undefined {
    if (this.place === 'on its way') return this.whenArrived();
    const typed = this.take();
    if (this.handOver) this.handOver(typed);
    else if (!this.field.isEmpty()) return keepTyped(typed, this.headerMessageId);
    return undefined;
  }

  /**
   * Keys that the person has pressed before the other window was there may still be on their way, and come
   * before the page learns that it has lost the focus.
   */
  getsKeys(): boolean {
    if (!this.field.hasFocus() || !document.hasFocus()) return false;
    // A page that has never been in sight believes that it has the focus.
    return !this.field.isEmpty() || hostOfWindow()!.state.window.isFocused;
  }

  /** Whoever asks for a draft once more types on for it. */
  private takeInFormer() {
    for (const other of texts) {
      const isSame = other.headerMessageId === this.headerMessageId && other.place === this.place;
      if (other === this || !isSame) continue;
      this.handOver ??= other.handOver;
      this.putBefore(other.take());
    }
  }

  private limitSilence() {
    clearTimeout(this.timer);
    if (!this.headerMessageId || this.place !== 'this window') return;
    this.timer = setTimeout(() => void this.end(), LONGEST_SILENCE_MS);
  }

  /** The composer takes it before the page is drawn. */
  private whenArrived(): Promise<void> {
    return new Promise(resolve => {
      const stop = onGiven(() => {
        stop();
        afterFrames(1, resolve);
      });
    });
  }
}

/**
 * What the person types before there is a composer for it. It must neither be lost, nor be taken for
 * shortcuts, nor get into another letter.
 */
import { noteFocus } from '../../platform/former-focus';
import type { TypedText } from './typed-text';
import { waitingFor, waitingTexts, type Place } from './waiting-text';

export { goOnFromOthers, offer, refuse } from './other-windows';
export type { PastedContent, TypedText } from './typed-text';
export { begin, beginUnlessWriting, onGiven, type WaitingText } from './waiting-text';

/** Where the words are that wait for a composer of this draft. */
export function placeOf(headerMessageId: string): Place | null {
  return waitingFor(headerMessageId)?.place ?? null;
}

/**
 * Whether the next keys are for another draft, must come behind a text that is still on its way, or belong to a word
 * that an input method is at.
 */
export function keepsFocusFrom(headerMessageId: string): boolean {
  const holder = textWithFocus();
  if (!holder) return false;
  return holder.isInWord() || holder !== waitingFor(headerMessageId, 'this window');
}

/** Calls back when a composer of this window can have the focus: mostly at once. */
export function afterWord(headerMessageId: string, act: () => void): void {
  const text = waitingFor(headerMessageId, 'this window');
  if (text) text.afterWord(act);
  else act();
}

/** Notes who had the keyboard before the person wished to write. The result gives it back. */
export function noteFormerFocus(): () => void {
  const holder = textWithFocus();
  return holder ? () => holder.giveFocusBack() : noteFocus();
}

const textWithFocus = () => [...waitingTexts].find(text => text.hasFocus());

/** Gives a composer of this window its text, only once. */
export function take(headerMessageId: string): TypedText | null {
  return waitingFor(headerMessageId, 'this window')?.take() ?? null;
}

/**
 * No composer comes any more: for this draft, or for any before the window goes. Resolves when all is where
 * it is kept; undefined when there is nothing.
 */
export function end(headerMessageId?: string): Promise<unknown> | undefined {
  const ended = headerMessageId ? [waitingFor(headerMessageId)] : [...waitingTexts];
  const kept = ended.map(text => text?.end()).filter(Boolean);
  return kept.length > 0 ? Promise.all(kept) : undefined;
}

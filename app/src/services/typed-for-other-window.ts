import { Actions } from '../flux/actions';
import { hostOfWindow } from '../platform/current-platform';
import * as TypedAhead from './typed-ahead';
import type { TypingField } from './typing-field';

interface WaitingText {
  readonly field: TypingField;
  readonly keep: TypedAhead.KeepTypedText;
  /** The other window is ready for it. */
  isAskedFor: boolean;
}

/** What the person types here for composers in windows of their own, by draft. It waits however late these come. */
const waiting = new Map<string, WaitingText>();

/** Lets the composers of other windows have what is typed for them in this one. */
export function handOverTypedText(): void {
  Actions.askForTypedText.listen(headerMessageId => {
    const wanted = waiting.get(headerMessageId);
    if (!wanted) return;
    wanted.isAskedFor = true;
    handOver();
  });
  window.addEventListener('browser-window-blur', handOver);
}

/**
 * Names the draft that the text is for, which the person wants to write in another window.
 *
 * @param keep gets the text when this window goes before that one has come
 */
export function giveToOtherWindow(headerMessageId: string, keep: TypedAhead.KeepTypedText): void {
  const field = TypedAhead.letGo();
  if (!field) return;
  const former = waiting.get(headerMessageId);
  if (former) {
    field.putBefore(former.field.typed);
    former.field.remove();
  }
  waiting.set(headerMessageId, { field, keep, isAskedFor: former?.isAskedFor ?? false });
  field.onLeft(handOver);
}

export function isForOtherWindow(headerMessageId: string): boolean {
  return waiting.has(headerMessageId);
}

/** Before this window goes. Resolves when all is where it is kept; undefined when there is nothing. */
export function endForOtherWindows(): Promise<unknown> | undefined {
  const kept: Promise<void>[] = [];
  for (const [headerMessageId, { field, keep, isAskedFor }] of waiting) {
    if (isAskedFor) {
      give(headerMessageId, field);
      continue;
    }
    waiting.delete(headerMessageId);
    field.remove();
    if (!field.isEmpty()) kept.push(keep(field.typed));
  }
  return kept.length > 0 ? Promise.all(kept) : undefined;
}

function handOver() {
  for (const [headerMessageId, { field, isAskedFor }] of waiting) {
    if (isAskedFor && !getsKeys(field)) give(headerMessageId, field);
  }
}

function give(headerMessageId: string, field: TypingField) {
  waiting.delete(headerMessageId);
  field.remove();
  Actions.handOverTypedText(headerMessageId, field.typed);
}

/**
 * Keys that the person has pressed before the other window was there may still be on their way, and come
 * before the page learns that it has lost the focus.
 */
function getsKeys(field: TypingField): boolean {
  if (!field.hasFocus() || !document.hasFocus()) return false;
  // A page that has never been in sight believes that it has the focus.
  return !field.isEmpty() || hostOfWindow()!.state.window.isFocused;
}

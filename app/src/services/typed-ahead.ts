import { ListenerList } from '../utils/listener-list';
import { TypingField, type TypedText } from './typing-field';

export { contentFor, type PastedContent } from './pasted-content';
export type { TypedText } from './typing-field';

/** By then no composer of this window will come for the text, unless the person types on. */
const LONGEST_SILENCE_MS = 10_000;

/** Gets the text when no composer takes it. */
export type KeepTypedText = (typed: TypedText) => Promise<void>;

const listeners = new ListenerList<[headerMessageId: string]>();
let field: TypingField | null = null;
let expected: string | null = null;
let keep: KeepTypedText = async () => {};
let timer: ReturnType<typeof setTimeout> | undefined;

/** Catches what the person types between the wish to write and the composer. */
export function begin(keepText: KeepTypedText): void {
  void end();
  keep = keepText;
  const begun = (field = new TypingField());
  begun.onInput(() => {
    if (field === begun && expected !== null) keepAfterSilence();
  });
}

/** Names the draft that the text is for. A composer that shows it already hears of that. */
export function giveTo(headerMessageId: string, keepText: KeepTypedText): void {
  if (!field) return;
  expected = headerMessageId;
  keep = keepText;
  keepAfterSilence();
  listeners.tell(headerMessageId);
}

/** Whether a composer of this window is to take it. */
export function isFor(headerMessageId: string): boolean {
  return headerMessageId === expected;
}

/** Gives the text only once. */
export function take(headerMessageId: string): TypedText {
  const taken = isFor(headerMessageId) ? letGo() : null;
  taken?.remove();
  return taken?.typedAndPasted ?? { text: '', isToBeSent: false };
}

/** The person types on in the field, but the text is no longer for a composer of this window. */
export function letGo(): TypingField | null {
  clearTimeout(timer);
  const former = field;
  field = expected = null;
  return former;
}

/** Nobody takes the text any more. Resolves when it is where it is kept; undefined when there is none. */
export function end(): Promise<void> | undefined {
  const ended = letGo();
  ended?.remove();
  return ended?.isEmpty() === false ? keep(ended.typed) : undefined;
}

/** Returns what ends the listening. */
export function onGiven(listener: (headerMessageId: string) => void): () => void {
  return listeners.add(listener);
}

/** What the person has typed before, elsewhere. */
export function putBefore(typed: TypedText, keepText: KeepTypedText): void {
  if (!field) begin(keepText);
  field!.putBefore(typed);
}

function keepAfterSilence() {
  clearTimeout(timer);
  timer = setTimeout(() => void end(), LONGEST_SILENCE_MS);
}

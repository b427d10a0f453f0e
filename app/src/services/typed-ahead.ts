import { localized } from '../intl';
import { ListenerList } from '../utils/listener-list';
import { noteFocus } from './former-focus';

/** By then a composer that is not there yet has to be waited for no longer, unless the person types on. */
const LONGEST_SILENCE_MS = 10_000;

const listeners = new ListenerList<[headerMessageId: string]>();
let field: HTMLTextAreaElement | null = null;
let giveFocusBack = () => {};
let expected: string | null = null;
let isElsewhere = false;
let keep: (text: string) => void = () => {};
let isToBeSent = false;
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Catches what the person types between the wish to write and the composer: else the window takes the
 * keys for shortcuts, and archives the conversation.
 *
 * @param keepText gets the text when there will be no draft for it
 */
export function begin(keepText: (text: string) => void): void {
  end();
  keep = keepText;
  giveFocusBack = noteFocus();
  field = document.createElement('textarea');
  field.className = 'visually-hidden';
  field.tabIndex = -1;
  field.ariaLabel = localized('Message');
  field.addEventListener('keydown', event => {
    if (event.key === 'Escape') drop();
    if (event.key === 'Tab') noteTab(event);
  });
  field.addEventListener('input', () => {
    if (expected !== null) keepAfterSilence();
  });
  // Short answers are often written and sent before their composer is there.
  field.addEventListener('composer:send-message', () => (isToBeSent = true));
  document.body.append(field);
  field.focus({ preventScroll: true });
}

/**
 * Names the draft that the text is for. A composer that shows it already hears of that.
 *
 * @param keepText gets the text when no composer comes for it
 * @param options.inOtherWindow the person wants to write it there, and not in a composer of this window
 */
export function giveTo(
  headerMessageId: string,
  keepText: (text: string) => void,
  { inOtherWindow = false } = {},
): void {
  if (!field) return;
  expected = headerMessageId;
  isElsewhere = inOtherWindow;
  keep = keepText;
  keepAfterSilence();
  if (!inOtherWindow) listeners.tell(headerMessageId);
}

/** Whether a composer of this window is to take it. */
export function isFor(headerMessageId: string): boolean {
  return headerMessageId === expected && !isElsewhere;
}

export function isForOtherWindow(headerMessageId: string): boolean {
  return headerMessageId === expected && isElsewhere;
}

export interface TypedText {
  readonly text: string;
  /** The person has sent it already. */
  readonly isToBeSent: boolean;
}

/** The person has begun in another window. */
export function putBefore(typed: TypedText): void {
  if (!field) begin(() => {});
  field!.value = typed.text + field!.value;
  isToBeSent ||= typed.isToBeSent;
}

/** Gives the text only once. */
export function take(headerMessageId: string): TypedText {
  if (headerMessageId !== expected) return { text: '', isToBeSent: false };
  const taken = { text: field!.value, isToBeSent };
  drop();
  return taken;
}

/** Nobody takes the text any more: it goes where it is kept. */
export function end(): void {
  const text = field?.value;
  drop();
  if (text) keep(text);
}

function drop() {
  clearTimeout(timer);
  const hadFocus = field !== null && document.activeElement === field;
  field?.remove();
  if (hadFocus) giveFocusBack();
  field = expected = null;
  isToBeSent = false;
}

/** Returns what ends the listening. */
export function onGiven(listener: (headerMessageId: string) => void): () => void {
  return listeners.add(listener);
}

/** The person is at the subject already, in thought. Out of this field, the next keys would be shortcuts. */
function noteTab(event: KeyboardEvent) {
  event.preventDefault();
  const { selectionStart, selectionEnd } = field!;
  if (!event.shiftKey) field!.setRangeText('\t', selectionStart, selectionEnd, 'end');
}

function keepAfterSilence() {
  clearTimeout(timer);
  timer = setTimeout(end, LONGEST_SILENCE_MS);
}

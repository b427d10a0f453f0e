import { localized } from '../intl';
import { ListenerList } from '../utils/listener-list';
import { noteFocus } from './former-focus';

/** By then a composer that is not there yet has to be waited for no longer, unless the person types on. */
const LONGEST_SILENCE_MS = 10_000;
const LONGEST_WAIT_FOR_WINDOW_MS = 4000;

const listeners = new ListenerList<[headerMessageId: string]>();
let field: HTMLTextAreaElement | null = null;
let giveFocusBack = () => {};
let expected: string | null = null;
let keep: (text: string) => void = () => {};
let isToBeSent = false;
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Catches what the person types between the wish to write and the composer: else the window takes the
 * keys for shortcuts, and archives the conversation.
 *
 * @param inWindow the composer gets a window of its own, which then has the keys, but not this text
 */
export function begin({ inWindow = false } = {}): void {
  end();
  giveFocusBack = noteFocus();
  field = document.createElement('textarea');
  field.className = 'visually-hidden';
  field.tabIndex = -1;
  field.ariaLabel = localized('Message');
  field.addEventListener('keydown', event => {
    if (event.key === 'Escape') drop();
    // Whoever is at the subject already, in thought, would press shortcuts with it.
    if (event.key === 'Tab') event.preventDefault();
  });
  field.addEventListener('input', () => {
    if (expected !== null) keepAfterSilence();
  });
  // Short answers are often written and sent before their composer is there.
  field.addEventListener('composer:send-message', () => (isToBeSent = true));
  document.body.append(field);
  field.focus({ preventScroll: true });
  if (!inWindow) return;
  timer = setTimeout(end, LONGEST_WAIT_FOR_WINDOW_MS);
  window.addEventListener('blur', end, { once: true });
}

/**
 * Names the draft that the text is for. A composer that shows it already hears of that.
 *
 * @param keepText gets the text when no composer comes for it
 */
export function giveTo(headerMessageId: string, keepText: (text: string) => void): void {
  if (!field) return;
  expected = headerMessageId;
  keep = keepText;
  keepAfterSilence();
  listeners.tell(headerMessageId);
}

export function isFor(headerMessageId: string): boolean {
  return headerMessageId === expected;
}

/** The text, and whether the person has sent it already. Only once. */
export function take(headerMessageId: string): { text: string; isToBeSent: boolean } {
  if (!isFor(headerMessageId)) return { text: '', isToBeSent: false };
  const taken = { text: field!.value, isToBeSent };
  drop();
  return taken;
}

/** What was typed for a draft goes there. */
export function end(): void {
  const text = expected === null ? '' : field!.value;
  drop();
  if (text) keep(text);
}

function drop() {
  clearTimeout(timer);
  window.removeEventListener('blur', end);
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

function keepAfterSilence() {
  clearTimeout(timer);
  timer = setTimeout(end, LONGEST_SILENCE_MS);
}

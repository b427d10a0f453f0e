import { localized } from '../intl';
import { ListenerList } from '../utils/listener-list';
import { noteFocus } from './former-focus';

/** Until the draft is there, and again until it is seen: above a long quote that takes its time. */
const LONGEST_WAIT_MS = 10_000;
const LONGEST_WAIT_FOR_WINDOW_MS = 4000;

const listeners = new ListenerList<[headerMessageId: string]>();
let field: HTMLTextAreaElement | null = null;
let giveFocusBack = () => {};
let expected: string | null = null;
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
    if (event.key === 'Escape') end();
    // Whoever is at the subject already, in thought, would press shortcuts with it.
    if (event.key === 'Tab') event.preventDefault();
  });
  // Short answers are often written and sent before their composer is there.
  field.addEventListener('composer:send-message', () => (isToBeSent = true));
  document.body.append(field);
  field.focus({ preventScroll: true });
  endAfter(inWindow ? LONGEST_WAIT_FOR_WINDOW_MS : LONGEST_WAIT_MS);
  if (inWindow) window.addEventListener('blur', end, { once: true });
}

/** Names the draft that the text is for. A composer that shows it already hears of that. */
export function giveTo(headerMessageId: string): void {
  if (!field) return;
  expected = headerMessageId;
  endAfter(LONGEST_WAIT_MS);
  listeners.tell(headerMessageId);
}

export function isFor(headerMessageId: string): boolean {
  return headerMessageId === expected;
}

/** The text, and whether the person has sent it already. Only once. */
export function take(headerMessageId: string): { text: string; isToBeSent: boolean } {
  if (!isFor(headerMessageId)) return { text: '', isToBeSent: false };
  const taken = { text: field!.value, isToBeSent };
  end();
  return taken;
}

export function end(): void {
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

function endAfter(time: number) {
  clearTimeout(timer);
  timer = setTimeout(end, time);
}

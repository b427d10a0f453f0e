import type { Message } from 'quenby-exports';
import type { ExpandedState } from './display-items';

/** Each takes a while to draw, during which the window hears no keys. */
const MOST_AT_ONCE = 4;

/**
 * Opens many messages a few at a time, from the first one on. Drafts never wait: somebody may be about
 * to write in them.
 *
 * @param open those that are open on the screen
 * @param wanted those that are to be open in the end
 */
export function openedInTurn(
  messages: readonly Message[],
  open: ExpandedState,
  wanted: ExpandedState,
): ExpandedState {
  const waiting = messages
    .filter(({ id, draft }) => wanted[id] && !open[id] && !draft)
    .slice(MOST_AT_ONCE)
    .map(({ id }) => id);
  if (waiting.length === 0) return wanted;
  const later = new Set(waiting);
  return Object.fromEntries(Object.entries(wanted).filter(([id]) => !later.has(id)));
}

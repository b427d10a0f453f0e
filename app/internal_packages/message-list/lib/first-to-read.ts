import type { Message } from 'quenby-exports';
import type { ExpandedState } from './display-items';

/**
 * The message at which somebody goes on reading a conversation. None when the conversation shows it by
 * itself, since everything above it is folded.
 */
export function firstToRead(
  messages: readonly Message[],
  open: ExpandedState,
): Message | undefined {
  const received = messages.filter(({ draft }) => !draft);
  const first = received.find(({ unread }) => unread) ?? received.at(-1);
  const isBelowOpenOnes = received.slice(0, received.indexOf(first!)).some(({ id }) => open[id]);
  return isBelowOpenOnes ? first : undefined;
}

/**
 * The message that the reading pane is to scroll to as soon as it shows it. Whoever opens its
 * conversation leaves it here, since its messages are only read then.
 */
let pending: string | undefined;
const subscribers = new Set<() => void>();

/** @param headerMessageId nothing to forget the one that is waiting */
export function set(headerMessageId?: string): void {
  pending = headerMessageId;
  if (headerMessageId) for (const notify of [...subscribers]) notify();
}

export function peek(): string | undefined {
  return pending;
}

export function take(): string | undefined {
  const taken = pending;
  pending = undefined;
  return taken;
}

/** Returns what ends the subscription. */
export function subscribe(notify: () => void): () => void {
  subscribers.add(notify);
  return () => void subscribers.delete(notify);
}

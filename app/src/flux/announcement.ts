/**
 * Something that happens: calling it tells all listeners, in their order, before the call returns.
 */
export interface Announcement<Args extends unknown[]> {
  (...args: Args): void;
  /** Returns what ends the listening. */
  listen(callback: (...args: Args) => void): () => void;
}

export function announcement<Args extends unknown[]>(): Announcement<Args> {
  const listeners = new Set<{ readonly callback: (...args: Args) => void }>();
  const announce = (...args: Args) => {
    for (const listener of [...listeners]) {
      if (listeners.has(listener)) listener.callback(...args);
    }
  };
  return Object.assign(announce, {
    listen(callback: (...args: Args) => void) {
      const listener = { callback };
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  });
}

import { ListenerList } from '../utils/listener-list';

/**
 * Something that happens: calling it tells all listeners, in their order, before the call returns.
 */
export interface Announcement<Args extends unknown[]> {
  (...args: Args): void;
  /** Returns what ends the listening. The callback's `this` is the context, or the announcement. */
  listen(callback: (...args: Args) => void, bindContext?: object): () => void;
}

export function announcement<Args extends unknown[]>(): Announcement<Args> {
  const listeners = new ListenerList<Args>();
  const announce: Announcement<Args> = Object.assign((...args: Args) => listeners.tell(...args), {
    listen: (callback: (...args: Args) => void, bindContext: object = announce) =>
      listeners.add((...args) => callback.apply(bindContext, args)),
  });
  return announce;
}

import { ListenerList } from './listener-list';

/** What can happen, by name, with what each listener is told of it. */
export type EventTable = Record<string, any[]>;

/** Tells of several kinds of events. Everybody has heard of one when `emit` returns. */
export class Emitter<Events extends EventTable = EventTable> {
  private readonly listeners = new Map<keyof Events, ListenerList<any[]>>();

  /** @param manyListeners more than this for one event are probably a leak, and are reported */
  constructor(private readonly manyListeners = Infinity) {}

  /** Returns what ends the listening. */
  on<Name extends keyof Events>(
    event: Name,
    listener: (...args: Events[Name]) => void,
  ): () => void {
    let list = this.listeners.get(event);
    if (!list) this.listeners.set(event, (list = new ListenerList()));
    const stop = list.add(listener as (...args: any[]) => void);
    if (list.size === this.manyListeners + 1) {
      console.warn(new Error(`Possible listener leak: ${list.size} listen to "${String(event)}"`));
    }
    return stop;
  }

  once<Name extends keyof Events>(
    event: Name,
    listener: (...args: Events[Name]) => void,
  ): () => void {
    const stop = this.on(event, (...args) => {
      stop();
      listener(...args);
    });
    return stop;
  }

  hasListeners(event: keyof Events): boolean {
    return Boolean(this.listeners.get(event)?.size);
  }

  /** Whether anybody listened. */
  emit<Name extends keyof Events>(event: Name, ...args: Events[Name]): boolean {
    if (!this.hasListeners(event)) return false;
    this.listeners.get(event)!.tell(...args);
    return true;
  }
}

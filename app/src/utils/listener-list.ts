/** Whoever listens to one thing, in the order in which they came. */
export class ListenerList<Args extends unknown[]> {
  private readonly listeners = new Set<{ readonly callback: (...args: Args) => void }>();

  get size(): number {
    return this.listeners.size;
  }

  /** Returns what ends the listening. A callback that is added twice is called twice. */
  add(callback: (...args: Args) => void): () => void {
    const listener = { callback };
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  /**
   * Calls everybody who listens at this moment before it returns. A failure ends the round and goes
   * to the caller: whoever queues a task must learn that it was refused.
   */
  tell(...args: Args): void {
    for (const listener of [...this.listeners]) {
      if (this.listeners.has(listener)) listener.callback(...args);
    }
  }
}

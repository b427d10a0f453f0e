declare global {
  interface Event {
    /** Whether somebody has stopped this event on its way. */
    isPropagationStopped(): boolean;
  }
}

/** Whoever listens last can tell whether the event was meant for somebody before them. */
export function letEventsTellWhetherStopped(): void {
  Event.prototype.isPropagationStopped = function () {
    return this.cancelBubble;
  };
}

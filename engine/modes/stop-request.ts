/** By then whatever was under way has had its time. */
const LONGEST_FAREWELL = 60_000;

/**
 * The client's wish that this engine ends, sent as SIGTERM. Whoever asks again changes nothing: a
 * message that is being delivered would otherwise be cut off, and nobody would know who has got it.
 */
class StopRequest {
  hasCome = false;
  private readonly listeners: (() => void)[] = [];

  /** Until this is called the signal simply ends the process. */
  expect(): void {
    process.on('SIGTERM', () => {
      if (this.hasCome) return;
      this.hasCome = true;
      setTimeout(() => void this.obey(), LONGEST_FAREWELL);
      for (const listener of this.listeners) listener();
    });
  }

  /** Calls at once when the request has come already. */
  listen(listener: () => void): void {
    if (this.hasCome) listener();
    else this.listeners.push(listener);
  }

  /** Ends the process as if nobody had caught the signal: any other end looks like a crash. */
  obey(): Promise<never> {
    process.removeAllListeners('SIGTERM');
    process.kill(process.pid, 'SIGTERM');
    return new Promise(() => undefined);
  }
}

export const stopRequest = new StopRequest();

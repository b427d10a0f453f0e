const BETWEEN_LOOKS = 5000;
/** Less than this is a busy computer, or a clock that is being set right. */
const SHORTEST_SLEEP = 10_000;

/**
 * Notices that the computer has slept, by a wall clock that has moved on without this process. Most
 * clients tell, but not when they wake up later than the engine, and no client does on a server.
 */
export class SleepWatch {
  private lastLook = Date.now();
  private readonly timer: NodeJS.Timeout;

  constructor(onWake: () => void) {
    this.timer = setInterval(() => {
      const jump = Date.now() - this.lastLook - BETWEEN_LOOKS;
      this.lastLook = Date.now();
      if (Math.abs(jump) > SHORTEST_SLEEP) onWake();
    }, BETWEEN_LOOKS);
  }

  end(): void {
    clearInterval(this.timer);
  }
}

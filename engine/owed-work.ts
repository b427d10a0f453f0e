import { ConnectionLost } from './connection/server-connection';
import type { EngineLog } from './log';

/** After a failure; the last one again and again. */
const RETRY_SECONDS = [5, 30, 120, 600];
/** When the line broke. On a journey the next one may hold, and not for long. */
const RETRY_SECONDS_ON_BAD_LINE = [5, 15, 30];
/** After so many failures it is no longer the line: the server hangs up at something in the work. */
const MOST_BREAKS = 60;

/**
 * What the engine still owes the mail server, for as long as its notes stand in the state file: it
 * survives a crash, and a failure only means that it is tried later.
 */
export class OwedWork {
  private timer: NodeJS.Timeout | undefined;
  private isRunning = false;
  private runsAgain = false;
  private ended = false;
  private failures = 0;
  private readonly waiting: (() => void)[] = [];

  /**
   * `work` does all that is due, and returns in how many milliseconds more will be. `name` goes into
   * the log.
   */
  constructor(
    private readonly name: string,
    private readonly log: EngineLog,
    private readonly work: () => Promise<number | undefined>,
  ) {}

  /** Call it whenever something may have become due, also from within an open change. */
  start(): void {
    if (this.isRunning) this.runsAgain = true;
    else this.runIn(0);
  }

  /** Does it now. Resolves after this try, whatever has come of it. */
  async whenTried(): Promise<void> {
    if (this.ended) return;
    if (!this.isRunning) this.start();
    return new Promise(resolve => this.waiting.push(resolve));
  }

  end(): void {
    this.ended = true;
    clearTimeout(this.timer);
    this.tellWaiting();
  }

  private runIn(wait: number): void {
    clearTimeout(this.timer);
    if (!this.ended) this.timer = setTimeout(() => void this.run(), wait);
  }

  private async run(): Promise<void> {
    this.isRunning = true;
    this.runsAgain = false;
    let wait: number | undefined;
    try {
      wait = await this.work();
      this.failures = 0;
    } catch (error) {
      if (!this.ended) this.log.write(`${this.name} - will be tried again`, error);
      wait = this.waitAfter(error);
    }
    this.isRunning = false;
    if (this.runsAgain) return this.runIn(0);
    if (wait !== undefined) this.runIn(wait);
    this.tellWaiting();
  }

  private waitAfter(error: unknown): number {
    const isBadLine = error instanceof ConnectionLost && this.failures < MOST_BREAKS;
    const waits = isBadLine ? RETRY_SECONDS_ON_BAD_LINE : RETRY_SECONDS;
    return waits[Math.min(this.failures++, waits.length - 1)]! * 1000;
  }

  private tellWaiting() {
    for (const resolve of this.waiting.splice(0)) resolve();
  }
}

/** One piece that fails must not keep the others waiting. The first failure is thrown at the end. */
export async function forEachOwed<Item>(
  items: readonly Item[],
  work: (item: Item) => Promise<void>,
): Promise<void> {
  const failures: unknown[] = [];
  for (const item of items) await work(item).catch(error => failures.push(error));
  if (failures.length > 0) throw failures[0];
}

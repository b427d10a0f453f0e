import { ConnectionLost } from './connection/server-connection';
import type { EngineLog } from './log';

/** After a failure; the last one again and again. */
const RETRY_SECONDS = [5, 30, 120, 600];
/** When the line broke. On a journey the next one may hold, and not for long. */
const RETRY_SECONDS_ON_BAD_LINE = [5, 15, 30];
/** After so many failures it is no longer the line: the server hangs up at something in the work. */
const MOST_BREAKS = 60;

/** A piece that did not work out. The time is of the clock that nobody can set. */
interface Failed {
  readonly failures: number;
  readonly nextTry: number;
}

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
  private readonly failed = new Map<string, Failed>();
  private readonly waiting: (() => void)[] = [];

  /**
   * `work` does all that is due, and returns in how many milliseconds more will be. `name` goes into
   * the log. `longestWait` after a failure: for work that is done again and again anyway.
   */
  constructor(
    private readonly name: string,
    private readonly log: EngineLog,
    private readonly work: () => Promise<number | undefined>,
    private readonly longestWait = Infinity,
  ) {}

  /** Call it whenever something may have become due, also from within an open change. */
  start(): void {
    if (this.isRunning) this.runsAgain = true;
    else this.runIn(0);
  }

  /** Does it now, also what has failed before. Resolves after this try, whatever has come of it. */
  async whenTried(): Promise<void> {
    if (this.ended) return;
    this.failed.clear();
    this.start();
    return new Promise(resolve => this.waiting.push(resolve));
  }

  end(): void {
    this.ended = true;
    clearTimeout(this.timer);
    this.tellWaiting();
  }

  /**
   * For `work` that has several pieces. One that fails is tried again after waits of its own: it delays no other
   * one, nor is it tried whenever another one is due. `idOf`: another id stands for something new to try.
   */
  protected async doEach<Item>(
    items: readonly Item[],
    idOf: (item: Item) => string,
    work: (item: Item) => Promise<void>,
  ): Promise<void> {
    for (const item of items) {
      const id = idOf(item);
      const { failures, nextTry } = this.failed.get(id) ?? { failures: 0, nextTry: 0 };
      if (this.ended || nextTry > performance.now()) continue;
      try {
        await work(item);
        this.failed.delete(id);
      } catch (error) {
        this.noteFailure(error);
        const wait = waitAfter(error, failures);
        this.failed.set(id, { failures: failures + 1, nextTry: performance.now() + wait });
      }
    }
  }

  private runIn(wait: number): void {
    clearTimeout(this.timer);
    if (!this.ended) this.timer = setTimeout(() => void this.run(), wait);
  }

  private async run(): Promise<void> {
    this.isRunning = true;
    this.runsAgain = false;
    const start = performance.now();
    let wait: number | undefined;
    try {
      wait = await this.work();
      this.failures = 0;
    } catch (error) {
      this.noteFailure(error);
      wait = Math.min(waitAfter(error, this.failures++), this.longestWait);
    }
    this.isRunning = false;
    if (this.runsAgain) return this.runIn(0);
    const next = Math.min(wait ?? Infinity, this.untilNextTry(start));
    if (next < Infinity) this.runIn(next);
    this.tellWaiting();
  }

  private untilNextTry(lastStart: number): number {
    // It was due and nobody has tried it: it is owed no longer.
    for (const [id, { nextTry }] of this.failed) if (nextTry <= lastStart) this.failed.delete(id);
    const times = [...this.failed.values()].map(({ nextTry }) => nextTry);
    return Math.max(0, Math.min(...times) - performance.now());
  }

  private noteFailure(error: unknown): void {
    if (!this.ended) this.log.write(`${this.name} - will be tried again`, error);
  }

  private tellWaiting() {
    for (const resolve of this.waiting.splice(0)) resolve();
  }
}

/** In milliseconds. `failures`: of the same work before. */
function waitAfter(error: unknown, failures: number): number {
  const isBadLine = error instanceof ConnectionLost && failures < MOST_BREAKS;
  const waits = isBadLine ? RETRY_SECONDS_ON_BAD_LINE : RETRY_SECONDS;
  return waits[Math.min(failures, waits.length - 1)]! * 1000;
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

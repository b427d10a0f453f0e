import type { Chromium } from './chromium';

/** More ends than this within a minute are no accident: starting it again would go on for ever. */
const MOST_RESTARTS = 3;
const MINUTE = 60_000;

interface KeeperOptions {
  start(): Promise<Chromium>;
  /** It ended by itself, and every window with it. */
  lost(): void;
  restarted(): void;
  /** It cannot be kept running. */
  failed(error: unknown): void;
}

/** Keeps one Chromium running until it is closed. */
export class ChromiumKeeper {
  private ends: number[] = [];
  private isClosed = false;

  constructor(
    private running: Promise<Chromium>,
    private readonly options: KeeperOptions,
  ) {
    this.watch(running);
  }

  /** The one that runs, or soon will. */
  current(): Promise<Chromium> {
    return this.running;
  }

  async close() {
    this.isClosed = true;
    await this.running.then(chromium => chromium.close()).catch(() => {});
  }

  private watch(started: Promise<Chromium>) {
    started.then(
      chromium => void chromium.ended.then(() => this.ended()),
      () => {}, // told to whoever waits for it
    );
  }

  private ended() {
    if (this.isClosed) return;
    const now = performance.now();
    this.ends = [...this.ends.filter(end => now - end < MINUTE), now];
    if (this.ends.length <= MOST_RESTARTS) {
      this.running = this.options.start();
      this.watch(this.running);
    }
    this.options.lost();
    if (this.ends.length > MOST_RESTARTS) {
      this.options.failed(new Error('Chromium ended again and again'));
      return;
    }
    this.running.then(() => this.options.restarted()).catch(error => this.options.failed(error));
  }
}

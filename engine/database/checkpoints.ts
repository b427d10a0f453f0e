import { Worker } from 'node:worker_threads';
import type { MailDatabase } from './mail-database';

const WRITES_PER_CHECKPOINT = 25;
/** In pages. Only in case the thread cannot do its work. */
const LONGEST_LOG = 30_000;

/**
 * Copies what was written from the log into the database file. SQLite would do that in the middle of
 * a write, and while a mailbox is read somebody's click would wait for the disk each time. So it has a
 * thread of its own.
 */
export class Checkpoints {
  /** Most engines write little, and need none. */
  private thread: Worker | undefined;
  private writes = 0;

  constructor(private readonly database: MailDatabase) {
    database.sqlite.pragma(`wal_autocheckpoint = ${LONGEST_LOG}`);
    database.onWrite = () => {
      if (++this.writes % WRITES_PER_CHECKPOINT === 0) this.start();
    };
  }

  async end(): Promise<void> {
    await this.thread?.terminate();
  }

  private start(): void {
    this.thread ??= this.newThread();
    this.thread.postMessage('');
  }

  private newThread(): Worker {
    // Built beside the program; see `scripts/build-engine.mjs`.
    const program = new URL('./database/checkpoint-thread.js', import.meta.url);
    const thread = new Worker(program, { workerData: this.database.sqlite.name });
    thread.unref();
    thread.on('error', () => undefined);
    return thread;
  }
}

import { createRequire } from 'node:module';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { withoutStyleSheets } from '../utils/style-sheets';

/** Messages with thousands of elements take that long, and hostile ones would never end. */
const LIMIT_MS = 10_000;

const require = createRequire(import.meta.url);

/**
 * Moves the rules of a message's style sheets into its elements: mail programs that get a reply drop
 * the sheets. What cannot be done leaves the message without them.
 */
export class StyleInliner {
  private worker: Worker | null = null;
  private last: Promise<unknown> = Promise.resolve();

  constructor(private readonly resourcePath: string) {}

  /** Beside the main thread, which all windows depend on. */
  inline(html: string): Promise<string> {
    const done = this.last.then(() => this.ask(html));
    this.last = done;
    return done;
  }

  /** For a page that stands still until it has the answer. */
  inlineNow(html: string): string {
    return inlineStyles(html);
  }

  private ask(html: string): Promise<string> {
    const worker = (this.worker ??= new Worker(join(this.resourcePath, 'style-inliner-worker.js')));
    worker.unref();
    return new Promise(resolve => {
      const settle = (result: string) => {
        clearTimeout(timer);
        // By name: the worker has listeners of its own, without which it gives no further answer.
        worker.removeAllListeners('message').removeAllListeners('error');
        resolve(result);
      };
      const giveUp = () => {
        this.worker = null;
        void worker.terminate();
        settle(withoutStyleSheets(html));
      };
      const timer = setTimeout(giveUp, LIMIT_MS);
      worker.once('message', settle);
      worker.once('error', giveUp);
      worker.postMessage(html);
    });
  }
}

/** The library takes a quarter of a second to load, which nobody should wait for at the start. */
export function inlineStyles(html: string): string {
  try {
    return require('juice')(html);
  } catch {
    return withoutStyleSheets(html);
  }
}

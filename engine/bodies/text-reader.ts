import { Worker } from 'node:worker_threads';
import type { Engine } from '../engine';
import { readMessages, type MessageToRead, type ReadResult, type ReadText } from './read-texts';

export interface TextThreadData {
  readonly accountId: string;
  readonly configDir: string;
  readonly emailAddress: string;
}

interface Waiting {
  readonly resolve: (results: readonly ReadResult[]) => void;
  readonly reject: (error: unknown) => void;
}

/**
 * Takes messages apart: after `startThread` in a thread of its own, while this one stores those that came
 * before.
 */
export class TextReader {
  private thread: Worker | undefined;
  /** The thread answers in the order in which it was asked. */
  private waiting: Waiting[] = [];
  /** Ends when the messages are read with which the thread has failed. */
  private recovery: Promise<unknown> = Promise.resolve();

  constructor(private readonly engine: Engine) {}

  /** For many messages. It takes a moment to start, so call it before the first of them is here. */
  startThread(): void {
    this.thread ??= this.newThread();
  }

  /** What cannot be read is missing among the texts. */
  async read(messages: readonly MessageToRead[]): Promise<readonly ReadText[]> {
    const results = await this.resultsOf(messages);
    return results.flatMap(result => {
      if (!('error' in result)) return [result];
      this.engine.log.write(`The text of a message cannot be read: ${result.error}`);
      return [];
    });
  }

  /** Frees the memory of the thread. Nobody wants its answers any more. */
  end(): void {
    void this.thread?.terminate();
    this.thread = undefined;
    for (const { resolve } of this.waiting.splice(0)) resolve([]);
  }

  private async resultsOf(messages: readonly MessageToRead[]): Promise<readonly ReadResult[]> {
    let recovery: Promise<unknown> | undefined;
    while (recovery !== this.recovery) await (recovery = this.recovery);
    if (!this.thread) {
      const { account, configDir, ids } = this.engine;
      return readMessages(messages, { accountId: account.id, configDir, ids });
    }
    try {
      return await this.ask(messages);
    } catch {
      const results = this.recovery.then(() => this.readOneByOne(messages));
      this.recovery = results;
      return results;
    }
  }

  /** One of them was too much for the thread. The others must not share its fate. */
  private async readOneByOne(messages: readonly MessageToRead[]): Promise<readonly ReadResult[]> {
    const results: ReadResult[] = [];
    for (const message of messages) {
      this.startThread();
      const read = this.ask([message]).catch(error => [{ error: String(error) }]);
      results.push(...(await read));
    }
    this.startThread();
    return results;
  }

  private ask(messages: readonly MessageToRead[]): Promise<readonly ReadResult[]> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ resolve, reject });
      this.thread!.postMessage(messages);
    });
  }

  private newThread(): Worker {
    const { account, configDir } = this.engine;
    const { id: accountId, emailAddress } = account;
    const workerData: TextThreadData = { accountId, configDir, emailAddress };
    // Built beside the program; see `scripts/build-engine.mjs`.
    const thread = new Worker(new URL('./bodies/text-thread.js', import.meta.url), { workerData });
    thread.unref();
    thread.on('message', (results: ReadResult[]) => {
      // An answer may still be on its way when the thread is ended.
      if (thread === this.thread) this.waiting.shift()?.resolve(results);
    });
    thread.on('error', error => this.lose(thread, error));
    return thread;
  }

  private lose(thread: Worker, error: unknown): void {
    if (thread !== this.thread) return;
    this.thread = undefined;
    for (const { reject } of this.waiting.splice(0)) reject(error);
  }
}

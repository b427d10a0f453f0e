import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { Engine } from '../engine';
import { readMessages, type MessageToRead, type ReadResult, type ReadText } from './read-texts';

export interface TextThreadData {
  readonly accountId: string;
  readonly configDir: string;
  readonly emailAddress: string;
}

/**
 * Takes messages apart: after `startThread` in a thread of its own, while this one stores those that came
 * before. One call of `read` at a time.
 */
export class TextReader {
  private thread: Worker | undefined;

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

  /** Frees the memory of the thread. */
  end(): void {
    void this.thread?.terminate();
    this.thread = undefined;
  }

  private async resultsOf(messages: readonly MessageToRead[]): Promise<readonly ReadResult[]> {
    if (!this.thread) {
      const { account, configDir, ids } = this.engine;
      return readMessages(messages, { accountId: account.id, configDir, ids });
    }
    try {
      return await resultsOf(this.thread, messages);
    } catch (error) {
      this.end();
      if (messages.length === 1) return [{ error: String(error) }];
      // One of them was too much for the thread. The others must not share its fate.
      const results: ReadResult[] = [];
      for (const message of messages) {
        this.startThread();
        results.push(...(await this.resultsOf([message])));
      }
      return results;
    }
  }

  private newThread(): Worker {
    const { account, configDir } = this.engine;
    const { id: accountId, emailAddress } = account;
    const workerData: TextThreadData = { accountId, configDir, emailAddress };
    // Built beside the program; see `scripts/build-engine.mjs`.
    const thread = new Worker(new URL('./bodies/text-thread.js', import.meta.url), { workerData });
    thread.unref();
    return thread;
  }
}

async function resultsOf(
  thread: Worker,
  messages: readonly MessageToRead[],
): Promise<ReadResult[]> {
  thread.postMessage(messages);
  const [results] = (await once(thread, 'message')) as [ReadResult[]];
  return results;
}

import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { Engine } from '../engine';
import { readMessages, type MessageToRead, type ReadResult, type ReadText } from './read-texts';

/** To start a thread takes as long as to read some hundred messages. */
const WORTH_A_THREAD = 300;

export interface TextThreadData {
  readonly accountId: string;
  readonly configDir: string;
  readonly emailAddress: string;
}

/**
 * Takes messages apart: many of them in a thread of its own, while this one stores those that came
 * before. One call of `read` at a time.
 */
export class TextReader {
  private thread: Worker | undefined;
  private count = 0;

  constructor(private readonly engine: Engine) {}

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
    this.count += messages.length;
    if (this.count < WORTH_A_THREAD) {
      const { account, configDir, ids } = this.engine;
      return readMessages(messages, { accountId: account.id, configDir, ids });
    }
    try {
      return await this.resultsOfThread(messages);
    } catch (error) {
      this.end();
      if (messages.length === 1) return [{ error: String(error) }];
      // One of them was too much for the thread. The others must not share its fate.
      const results: ReadResult[] = [];
      for (const message of messages) results.push(...(await this.resultsOf([message])));
      return results;
    }
  }

  private async resultsOfThread(messages: readonly MessageToRead[]): Promise<ReadResult[]> {
    const thread = (this.thread ??= this.newThread());
    thread.postMessage(messages);
    const [results] = (await once(thread, 'message')) as [ReadResult[]];
    return results;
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

/*
 * Drives `TextReader` with a worker that sends each batch back unchanged or dies over it, to check
 * that callers get their answers after a crash and after `end`.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { Engine } from '../engine';
import type { MessageToRead } from './read-texts';
import { TextReader } from './text-reader';

vi.mock('node:worker_threads', async () => {
  const { EventEmitter } = await import('node:events');
  /** Ends over a message named "bad", as the real one does when it runs out of memory. */
  class Worker extends EventEmitter {
    /**
     * Once failed, it stays silent like a dead thread, and batches already posted get no answer
     * from it.
     */
    private hasFailed = false;

    postMessage(messages: readonly MessageToRead[]): void {
      // Answering later lets several batches be on their way at once.
      setImmediate(() => {
        if (this.hasFailed) return;
        this.hasFailed = messages.some(({ place }) => place.messageId === 'bad');
        if (this.hasFailed) this.emit('error', new Error('out of memory'));
        else this.emit('message', messages);
      });
    }

    unref(): void {}
    async terminate(): Promise<void> {}
  }
  return { Worker };
});

const written: string[] = [];
const engine = {
  account: { id: 'a1', emailAddress: 'ann@example.org' },
  configDir: '',
  log: { write: (text: string) => written.push(text) },
} as unknown as Engine;

let reader: TextReader;
beforeEach(() => {
  written.length = 0;
  reader = new TextReader(engine);
  // Without a thread, `read` would take the messages apart itself and never reach the worker.
  reader.startThread();
});

async function read(...ids: string[]): Promise<string[]> {
  const messages = ids.map(messageId => ({ place: { messageId } }) as MessageToRead);
  return (await reader.read(messages)).map(({ place }) => place.messageId);
}

// The crash rejects the second and third batch together. Both are then read one by one, and "bad"
// ends a thread once more, but only that single failure is logged.
it('loses only the message that ends the thread, with others on their way', async () => {
  const texts = await Promise.all([read('a', 'b'), read('c', 'bad', 'd'), read('e', 'f')]);
  expect(texts).toEqual([
    ['a', 'b'],
    ['c', 'd'],
    ['e', 'f'],
  ]);
  expect(written).toEqual(['The text of a message cannot be read: Error: out of memory']);
  expect(await read('g')).toEqual(['g']);
});

it('leaves nobody waiting when it ends', async () => {
  const waiting = read('a');
  // `read` awaits before it posts. This lets it get that far, yet comes before the worker's
  // `setImmediate` answer, so `end` finds a batch waiting.
  await new Promise(resolve => process.nextTick(resolve));
  reader.end();
  expect(await waiting).toEqual([]);
});

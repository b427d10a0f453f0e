/*
 * Gives tests the message interface of a web worker around a Node thread. The worker's TypeScript
 * is turned into JavaScript when the object is constructed, placed after a few lines that define
 * `self` by the thread's parent port, and evaluated as one script.
 */
import { readFileSync } from 'node:fs';
import { Worker as Thread } from 'node:worker_threads';
import { transformSync } from 'esbuild';

const source = new URL('../app/src/mail-rules/expression-worker.ts', import.meta.url);
const SURROUNDINGS = `
const { parentPort } = require('node:worker_threads');
globalThis.self = {
  postMessage: data => parentPort.postMessage(data),
  addEventListener: (name, listener) => parentPort.on(name, data => listener({ data })),
};
`;

/** For tests of page modules in Node: the page's worker for expressions, in a real thread. */
export class ThreadedWorker {
  onmessage?: (event: { data: unknown }) => void;
  onerror?: (error: Error) => void;
  private readonly thread: Thread;

  constructor() {
    // Transforms this one file without bundling, so nothing that it imports is pulled in.
    const { code } = transformSync(readFileSync(source, 'utf8'), { loader: 'ts' });
    this.thread = new Thread(SURROUNDINGS + code, { eval: true });
    this.thread.on('message', data => this.onmessage?.({ data }));
    this.thread.on('error', error => this.onerror?.(error));
    // An idle worker doesn't keep the test process alive.
    this.thread.unref();
  }

  postMessage(data: unknown): void {
    this.thread.postMessage(data);
  }

  terminate(): void {
    void this.thread.terminate();
  }
}

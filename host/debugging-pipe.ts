import { EventEmitter } from 'node:events';
import type { Readable, Writable } from 'node:stream';

type DebuggingEvents = {
  event: [method: string, params: any, sessionId: string | undefined];
};

interface Pending {
  readonly method: string;
  resolve(result: any): void;
  reject(error: Error): void;
}

/** Requests to Chromium and its answers: JSON texts, each followed by a zero byte. */
export class DebuggingPipe extends EventEmitter<DebuggingEvents> {
  private lastId = 0;
  private pending = new Map<number, Pending>();
  private pieces: Buffer[] = [];
  /** Chromium has ended, or is about to. */
  isClosed = false;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    super();
    input.on('data', (chunk: Buffer) => this.receive(chunk));
    input.on('close', () => this.close());
    // A write may meet the end of Chromium; `close` tells the callers.
    output.on('error', () => {});
    input.on('error', () => {});
  }

  send<Result = unknown>(method: string, params: object = {}, sessionId?: string): Promise<Result> {
    return new Promise((resolve, reject) => {
      if (this.isClosed) return reject(new Error(`${method} - Chromium has ended`));
      const id = ++this.lastId;
      this.pending.set(id, { method, resolve, reject });
      this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  private receive(chunk: Buffer) {
    let start = 0;
    for (let end; (end = chunk.indexOf(0, start)) >= 0; start = end + 1) {
      this.pieces.push(chunk.subarray(start, end));
      const text = Buffer.concat(this.pieces).toString();
      this.pieces = [];
      this.handle(JSON.parse(text));
    }
    if (start < chunk.length) this.pieces.push(chunk.subarray(start));
  }

  private handle(message: any) {
    if (!message.id) {
      this.emit('event', message.method, message.params, message.sessionId);
      return;
    }
    const request = this.pending.get(message.id);
    this.pending.delete(message.id);
    if (message.error) request?.reject(new Error(`${request.method} - ${message.error.message}`));
    else request?.resolve(message.result);
  }

  private close() {
    this.isClosed = true;
    for (const { method, reject } of this.pending.values()) {
      reject(new Error(`${method} - Chromium has ended`));
    }
    this.pending.clear();
  }
}

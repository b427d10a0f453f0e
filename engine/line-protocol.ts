import { readSync, writeSync } from 'node:fs';
import type { Readable, Writable } from 'node:stream';
import type { ClientMessage } from '../app/src/flux/models/engine-protocol';
import type { TaskJSON } from './model-json';

/**
 * How the client and the engine speak: one JSON object per line, in UTF-8, over standard input and
 * output.
 */

/** What the client asks of a running engine, after the account line and the identity line. */
export type EngineRequest = ClientMessage<TaskJSON>;

const CHARACTERS_PER_WRITE = 16_384;
/** Above this much unread output, work that can wait does wait. */
const MUCH_UNREAD_OUTPUT = 4_000_000;
const NEWLINE = 0x0a;

/** Cuts a stream of bytes into lines; a character split between two reads stays whole. */
export class LineSplitter {
  private rest: Buffer[] = [];

  constructor(private readonly onLine: (line: string) => void) {}

  take(bytes: Buffer): void {
    let start = 0;
    for (;;) {
      const end = bytes.indexOf(NEWLINE, start);
      if (end < 0) break;
      this.rest.push(bytes.subarray(start, end));
      const line = Buffer.concat(this.rest).toString('utf8');
      this.rest = [];
      start = end + 1;
      if (line.trim()) this.onLine(line);
    }
    if (start < bytes.length) this.rest.push(bytes.subarray(start));
  }
}

/** The client's lines, in order. */
export class ClientInput {
  private readonly lines = new LineSplitter(line => this.deliver(line));
  private readonly waitingLines: string[] = [];
  private receiver: ((line: string) => void) | null = null;
  private ended = false;
  private onEnd: () => void = () => undefined;
  /** Resolves when the client is gone. */
  readonly whenEnded: Promise<void>;

  constructor(private readonly stream: Readable & { readonly fd?: number }) {
    stream.on('data', (bytes: Buffer) => this.lines.take(bytes));
    this.whenEnded = new Promise(resolve => {
      const end = () => {
        this.ended = true;
        this.onEnd();
        resolve();
      };
      stream.on('end', end);
      stream.on('error', end);
    });
  }

  /** Lines that have arrived and that nobody has asked for. */
  get unread(): readonly string[] {
    return this.waitingLines;
  }

  /** The next line; null when the client is gone. */
  next(): Promise<string | null> {
    const line = this.waitingLines.shift();
    if (line !== undefined) return Promise.resolve(line);
    if (this.ended) return Promise.resolve(null);
    return new Promise(resolve => {
      this.onEnd = () => resolve(null);
      this.receiver = received => {
        this.receiver = null;
        resolve(received);
      };
    });
  }

  /** From now on every line goes to `receiver`, those that have already arrived first. */
  listen(receiver: (line: string) => void, onEnd: () => void): void {
    this.receiver = receiver;
    this.onEnd = onEnd;
    for (const line of this.waitingLines.splice(0)) receiver(line);
    if (this.ended) onEnd();
  }

  /**
   * Takes in what still lies in the pipe. Before the engine ends: the client wrote these lines and
   * counts on them.
   */
  takeWhatHasArrived(): void {
    if (this.ended || this.stream.fd === undefined) return;
    const bytes = Buffer.alloc(65536);
    try {
      for (;;) {
        const length = readSync(this.stream.fd, bytes);
        if (length === 0) return;
        this.lines.take(Buffer.from(bytes.subarray(0, length)));
      }
    } catch {
      // The pipe is empty (EAGAIN) or gone.
    }
  }

  private deliver(line: string): void {
    if (this.receiver) this.receiver(line);
    else this.waitingLines.push(line);
  }
}

/** The engine's lines. */
export class ClientOutput {
  constructor(private readonly stream: Writable) {}

  print(object: object): void {
    this.stream.write(`${JSON.stringify(object)}\n`);
  }

  /**
   * A line given in pieces. They go out little by little: to put a line of a megabyte together first takes
   * several times as long.
   */
  printPieces(pieces: Iterable<string>): void {
    let text = '';
    for (const piece of pieces) {
      text += piece;
      if (text.length < CHARACTERS_PER_WRITE) continue;
      this.stream.write(text);
      text = '';
    }
    this.stream.write(`${text}\n`);
  }

  /**
   * For work that can wait: resolves once the client keeps up again. Writing never blocks, so a
   * client that does not read would otherwise fill this process's memory.
   */
  async whenRead(): Promise<void> {
    if (this.stream.writableLength < MUCH_UNREAD_OUTPUT) return;
    await new Promise<void>(resolve => {
      this.stream.once('drain', resolve);
      this.stream.once('close', resolve);
    });
  }

  /** Resolves once everything printed has left this process. */
  async flushed(): Promise<void> {
    if (this.stream.destroyed) return;
    await new Promise<void>(resolve => this.stream.write('', () => resolve()));
  }
}

/**
 * The object that ends a run. No newline follows it: that is how the client knows it from a line.
 * Written at once and whole, since Node drops what a stream still holds when the process ends.
 */
export function writeFinalObject(object: object): void {
  const bytes = Buffer.from(JSON.stringify(object));
  let written = 0;
  while (written < bytes.length) {
    try {
      written += writeSync(1, bytes, written);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EAGAIN') return;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1);
    }
  }
}

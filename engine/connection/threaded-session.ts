import { Worker } from 'node:worker_threads';
import type { ServerLogin } from '../account';
import type { SessionOptions } from './imap-session';
import type { WantedPart } from './open-folder';
import type { ReadableFolder, ReadingSession, Traffic } from './reading-session';
import type {
  Commands,
  Failure,
  FolderStand,
  ReadingThreadData,
  ThreadMessage,
} from './reading-thread';
import { ServerRefusal } from './server-refusal';

/** In milliseconds. What the server has told of the folder since then is heard only when it is opened anew. */
const STAYS_OPEN = 2000;

/** A folder that is open in the thread. */
interface OpenThere extends FolderStand {
  readonly path: string;
  readonly openedAt: number;
}

interface Waiting {
  readonly resolve: (value: unknown) => void;
  readonly reject: (error: Error) => void;
}

type Ask = <Name extends keyof Commands>(
  command: Name,
  ...args: Parameters<Commands[Name]>
) => Promise<Awaited<ReturnType<Commands[Name]>>>;

/**
 * A login in a thread of its own. To make sense of a server's answers takes a good part of the time in which
 * a whole mailbox is read, and the main thread stores meanwhile what they say.
 */
export class ThreadedSession implements ReadingSession {
  private open = false;
  private isClosed = false;
  private questions = 0;
  private readonly waiting = new Map<number, Waiting>();
  private readonly listeners: Array<() => void> = [];
  private folder: OpenThere | undefined;

  private constructor(
    private readonly thread: Worker,
    private readonly log: SessionOptions['log'],
  ) {
    thread.unref();
    thread.on('message', (message: ThreadMessage) => this.hear(message));
    thread.on('error', error => this.end(error));
    thread.on('exit', () => this.end(new Error('The thread has ended')));
  }

  static async open(
    login: ServerLogin,
    { log, name, verbose }: Omit<SessionOptions, 'onChange'>,
  ): Promise<ThreadedSession> {
    const workerData: ReadingThreadData = { login, name, verbose };
    // Built beside the program; see `scripts/build-engine.mjs`.
    const program = new URL('./connection/reading-thread.js', import.meta.url);
    const session = new ThreadedSession(new Worker(program, { workerData }), log);
    try {
      await session.ask('logIn');
    } catch (error) {
      session.close();
      throw error;
    }
    return session;
  }

  get isOpen(): boolean {
    return this.open && !this.isClosed;
  }

  whenClosed(listener: () => void): void {
    if (this.isClosed) listener();
    else this.listeners.push(listener);
  }

  /**
   * The folder stays open for whoever comes next. To hear that it is open takes as long as to store hundreds
   * of messages, since the main thread does that meanwhile.
   */
  async inFolder<T>(path: string, work: (folder: ReadableFolder) => Promise<T>): Promise<T> {
    const { folder } = this;
    this.folder = undefined;
    const isOpen = folder?.path === path && performance.now() - folder.openedAt < STAYS_OPEN;
    const open = isOpen ? folder : await this.enter(path);
    const result = await work({ ...open, ...readingBy(this.ask) });
    this.folder = open;
    return result;
  }

  private async enter(path: string): Promise<OpenThere> {
    const stand = await this.ask('enter', path);
    return { ...stand, path, openedAt: performance.now() };
  }

  proveAlive(): Promise<void> {
    return this.ask('proveAlive');
  }

  traffic(): Promise<Traffic> {
    return this.ask('traffic');
  }

  close(): void {
    void this.thread.terminate();
    this.end(new Error('The connection was closed'));
  }

  private readonly ask: Ask = (command, ...args) =>
    new Promise((resolve, reject) => {
      if (this.isClosed) return reject(new Error('The connection was lost'));
      const id = this.questions++;
      this.waiting.set(id, { resolve: resolve as Waiting['resolve'], reject });
      this.thread.postMessage({ id, command, args });
    });

  private hear(message: ThreadMessage): void {
    if ('log' in message) return this.log.write(message.log);
    if ('isClosed' in message) return this.close();
    const waiting = this.waiting.get(message.id);
    this.waiting.delete(message.id);
    this.open = message.isOpen;
    if ('failure' in message) waiting?.reject(errorFrom(message.failure));
    else waiting?.resolve(message.value);
  }

  private end(error: Error): void {
    if (this.isClosed) return;
    this.isClosed = true;
    for (const { reject } of this.waiting.values()) reject(error);
    this.waiting.clear();
    for (const listener of this.listeners) listener();
  }
}

/** What the thread can do with the folder that is open there. */
function readingBy(ask: Ask) {
  return {
    uids: () => ask('uids'),
    uidsFrom: (uid: number) => ask('uidsFrom', uid),
    listed: (uids: readonly number[], next?: readonly number[]) => ask('listed', uids, next),
    structures: (uids: readonly number[]) => ask('structures', uids),
    async *parts(uids: readonly number[], wanted: readonly WantedPart[]) {
      for (const { uid, parts } of await ask('parts', uids, wanted)) {
        yield { uid, parts: new Map([...parts].map(([key, bytes]) => [key, bufferOf(bytes)])) };
      }
    },
    async *smallSources(uids: readonly number[], largest: number, next?: readonly number[]) {
      for (const found of await ask('smallSources', uids, largest, next)) {
        yield { ...found, source: bufferOf(found.source) };
      }
    },
  };
}

/** Between threads a buffer becomes the plain array below it. */
function bufferOf({ buffer, byteOffset, byteLength }: Uint8Array): Buffer {
  return Buffer.from(buffer, byteOffset, byteLength);
}

function errorFrom({ message, refusal, details }: Failure): Error {
  if (!refusal) return Object.assign(new Error(message), details);
  return new ServerRefusal(refusal.what, refusal.response, refusal.serverResponseCode);
}

import { fork, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import type { QueryAnswer } from '../../app/src/platform/host-requests';
import type { Query, ReaderKind, ReaderMessage } from './query';

export interface ReaderFiles {
  /** The built program of `reader.ts`. */
  readonly programPath: string;
  readonly databasePath: string;
}

interface OpenQuery {
  readonly query: Query;
  /** How many reader processes have died over it. */
  deaths: number;
  resolve(answer: QueryAnswer): void;
  reject(error: Error): void;
}

const IDLE_LIMIT_MS = 5000;
const MAX_DEATHS = 2;

/** A reader process and the queries that it still owes an answer, in their order. */
export class ReaderLane {
  private reader: ChildProcess | null = null;
  private readonly open: OpenQuery[] = [];
  private idle: NodeJS.Timeout | undefined;
  private isClosed = false;

  constructor(
    private readonly files: ReaderFiles,
    private readonly kind: ReaderKind,
  ) {}

  ask(query: Query): Promise<QueryAnswer> {
    return new Promise((resolve, reject) => {
      if (this.isClosed) return reject(closedError());
      clearTimeout(this.idle);
      this.open.push({ query, deaths: 0, resolve, reject });
      if (this.reader) this.reader.send(query);
      else this.start();
    });
  }

  /** Resolves when the database file is free. What is still open fails. */
  async close(): Promise<void> {
    this.isClosed = true;
    clearTimeout(this.idle);
    for (const { reject } of this.open.splice(0)) reject(closedError());
    const { reader } = this;
    this.reader = null;
    if (!reader || reader.exitCode !== null || reader.signalCode !== null) return;
    const ended = once(reader, 'exit');
    // It may be in the middle of a long query, deaf to anything gentler.
    reader.kill('SIGKILL');
    await ended;
  }

  private start() {
    const { programPath, databasePath } = this.files;
    const reader = fork(programPath, [databasePath, this.kind], {
      serialization: 'advanced',
      execArgv: [],
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    });
    this.reader = reader;
    let hasStarted = false;
    const whenCurrent =
      <Args extends unknown[]>(handler: (...args: Args) => void) =>
      (...args: Args) => {
        if (this.reader === reader) handler(...args);
      };
    reader.on(
      'message',
      whenCurrent(message => {
        hasStarted = true;
        this.receive(message as ReaderMessage);
      }),
    );
    const lost = whenCurrent(() => this.lost(hasStarted));
    reader.on('exit', lost);
    reader.on('error', lost);
    for (const { query } of this.open) reader.send(query);
  }

  private receive(message: ReaderMessage) {
    if (message.form === 'ready') return;
    const answered = this.open.shift()!;
    if (message.form === 'answer') answered.resolve(message.answer);
    else answered.reject(new Error(message.message));
    if (this.open.length === 0) this.restWhenIdle();
  }

  /** The process has died. Reading changes nothing, so the open queries simply go to a new one. */
  private lost(hadStarted: boolean) {
    this.reader = null;
    const [current] = this.open;
    if (!current) return;
    if (!hadStarted) {
      for (const { reject } of this.open.splice(0)) reject(lostError());
      return;
    }
    if (++current.deaths === MAX_DEATHS) {
      this.open.shift();
      current.reject(lostError());
    }
    if (this.open.length > 0) this.start();
  }

  private restWhenIdle() {
    if (this.kind !== 'background') return;
    this.idle = setTimeout(() => {
      this.reader?.disconnect();
      this.reader = null;
    }, IDLE_LIMIT_MS);
    this.idle.unref();
  }
}

const closedError = () => new Error('The database has been closed');
const lostError = () => new Error('The process that reads the database ended unexpectedly');

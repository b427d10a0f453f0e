import type { Delta } from '../../flux/models/engine-protocol';
import type { ProcessState } from '../../flux/models/obstacles';
import type { BrowserDatabase } from '../browser-database';
import { askService } from '../hosted-service/ask-service';
import { linesOf, parseLine, SilenceWatch } from './line-reader';
import { applyDrovanDeltas } from './replica-writer';
import { sharesOneConnection } from './shared-connection';
import { storeWhenPossible } from './storage-room';
import { storePiecewise } from './store-piecewise';

const BACKOFF_SECONDS = [1, 1, 2, 4, 8, 15, 30, 60, 120, 300];
/** So that many browsers do not return at once. */
const LARGEST_JITTER = 0.25;
const AFTER_NORMAL_END_MS = 2000;
/** What comes so long after the rest of an answer shows that nobody has held the answer back until its end. */
const PAUSE_WITHIN_ANSWER_MS = 250;
const BEFORE_SECOND_TRY_MS = 250;
const SHOWN_OF_BAD_LINE = 300;

export interface MailStreamOptions {
  readonly accountId: string;
  readonly webDb: BrowserDatabase;
  /** Where the lines come from; the cursor is added to its query. */
  readonly url: string;
  readonly startCursor?: string;
  /** Asks for the lines; in the person's name unless told otherwise. */
  readonly fetchImpl?: (url: string, options: RequestInit) => Promise<Response>;
  /** Everything up to the cursor is stored. */
  readonly onCursor?: (cursor: string) => void;
  /** The first lines are stored. */
  readonly onBackfilled?: () => void;
  /** The service keeps its lines no longer than from `oldest` on. The stream has ended. */
  readonly onCursorTooOld?: (oldest: string | null) => void;
  readonly onUnauthorized?: () => void;
  /** The service knows no such mailbox of the person, and says so again until the stream is stopped. */
  readonly onGone?: () => void;
  readonly onConnected?: () => void;
  /** How the service fares with the mailbox's own server. */
  readonly onProcessState?: (state: ProcessState) => void;
  /** @param failures since it was connected */
  readonly onDisconnected?: (failures: number) => void;
}

interface StreamLine extends Delta {
  readonly cursor?: string | number;
}

const running = new Set<BrowserMailStream>();

/**
 * There may be a way to the service again: nobody shall wait for their next try, nor for a connection that has died
 * while the computer or telephone slept.
 */
export function connectWaitingStreams(): void {
  for (const stream of running) stream.connectIfWaiting();
}

/** Keeps an account's mail in the replica as it is on the hosted service, for as long as the page is open. */
export class BrowserMailStream {
  private cursor: string;
  private failures = 0;
  private isStopped = false;
  private isBackfilled = false;
  /**
   * Whether lines come as soon as they are sent. Some virus scanners and proxies pass on an answer only when it is
   * complete. Each new connection begins with short answers, until one has come piece by piece.
   */
  private comesInPieces = false;
  private request: SilenceWatch | undefined;
  private wake = () => {};

  constructor(private readonly options: MailStreamOptions) {
    this.cursor = options.startCursor ?? '0';
  }

  /** Everything up to here is stored. */
  appliedCursor(): string {
    return this.cursor;
  }

  /** Resolves when the stream has stopped for good. */
  async start(): Promise<void> {
    addEventListener('online', this.reconnectNow);
    running.add(this);
    while (!this.isStopped) {
      try {
        const wasShort = !this.comesInPieces;
        await this.readOnce();
        // That answer has only ended to show it.
        if (wasShort && this.comesInPieces) continue;
        await this.pause(AFTER_NORMAL_END_MS);
      } catch {
        if (this.isStopped) break;
        this.comesInPieces = false;
        const step = BACKOFF_SECONDS[Math.min(this.failures, BACKOFF_SECONDS.length - 1)]!;
        this.failures += 1;
        this.options.onDisconnected?.(this.failures);
        await this.pause(step * 1000 * (1 + LARGEST_JITTER * Math.random()));
      }
    }
  }

  stop(): void {
    this.isStopped = true;
    this.request?.abort('the stream was stopped');
    this.wake();
    removeEventListener('online', this.reconnectNow);
    running.delete(this);
  }

  /** An open request may belong to a network that is gone. */
  readonly reconnectNow = (): void => {
    if (this.isStopped) return;
    this.request?.abort('connects anew');
    this.tryNow();
  };

  connectIfWaiting(): void {
    if (this.request?.isOverdue) this.reconnectNow();
    else this.tryNow();
  }

  private tryNow(): void {
    this.failures = 0;
    this.wake();
  }

  private async readOnce(): Promise<void> {
    const request = new SilenceWatch();
    this.request = request;
    try {
      const { url, fetchImpl = askService } = this.options;
      const separator = url.includes('?') ? '&' : '?';
      const connection = sharesOneConnection() ? '&connection=shared' : '';
      const length = this.comesInPieces ? '' : '&brief';
      request.listen();
      const response = await fetchImpl(
        `${url}${separator}cursor=${encodeURIComponent(this.cursor)}${connection}${length}`,
        { headers: { Accept: 'text/event-stream' }, signal: request.signal },
      );
      if (response.status === 409) return await this.endAsTooOld(response);
      if (response.status === 401) {
        this.stop();
        return this.options.onUnauthorized?.();
      }
      if (response.status === 404) this.options.onGone?.();
      if (!response.ok || !response.body) throw new Error(`mail stream ${response.status}`);
      this.failures = 0;
      this.options.onConnected?.();
      let readyAt = Infinity;
      for await (const texts of linesOf(response, request)) {
        if (performance.now() - readyAt > PAUSE_WITHIN_ANSWER_MS) this.comesInPieces = true;
        const told = texts.map(parseLine).filter(line => isDelta(line));
        const lines = told.filter(line => !this.tellState(line));
        if (lines.length > 0) await this.applyAll(lines);
        if (this.isStopped) return;
        readyAt = performance.now();
      }
    } finally {
      request.rest();
      this.request = undefined;
    }
  }

  /** False for a line about mail. */
  private tellState({ modelClass, modelJSONs }: StreamLine): boolean {
    if (modelClass !== 'ProcessState') return false;
    for (const state of modelJSONs) this.options.onProcessState?.(state as unknown as ProcessState);
    return true;
  }

  private async endAsTooOld(response: Response): Promise<void> {
    const { oldest = null } = await response.json().catch(() => ({}));
    this.stop();
    this.options.onCursorTooOld?.(oldest);
  }

  private async applyAll(lines: readonly StreamLine[]): Promise<void> {
    try {
      await this.store(lines);
    } catch (error) {
      // One of them is to blame, and the others shall not suffer for it.
      if (lines.length > 1) {
        for (const line of lines) await this.applyAll([line]);
        return;
      }
      await this.applyAgain(lines[0]!);
    }
    this.advance(lines.at(-1)!);
  }

  private async applyAgain(line: StreamLine): Promise<void> {
    await new Promise(resolve => setTimeout(resolve, BEFORE_SECOND_TRY_MS));
    try {
      await this.store([line]);
    } catch (error) {
      const { message } = error as Error;
      AppEnv.reportError(
        new Error(`skipping unapplyable mail delta at cursor ${line.cursor}: ${message}`),
      );
      const shown = JSON.stringify(line).slice(0, SHOWN_OF_BAD_LINE);
      console.error('[mail-stream] skipping poison delta', line.cursor, error, shown);
      // The others of its objects are as good as ever.
      if (line.modelJSONs.length > 1) await storePiecewise([line], some => this.store(some));
    }
  }

  private store(lines: readonly Delta[]): Promise<void> {
    const { accountId, webDb } = this.options;
    return storeWhenPossible(accountId, () => applyDrovanDeltas(webDb, lines));
  }

  private advance({ cursor }: StreamLine): void {
    if (cursor !== undefined) {
      this.cursor = String(cursor);
      this.options.onCursor?.(this.cursor);
    }
    if (this.isBackfilled) return;
    this.isBackfilled = true;
    this.options.onBackfilled?.();
  }

  private pause(milliseconds: number): Promise<void> {
    return new Promise(resolve => {
      const timer = setTimeout(resolve, milliseconds);
      this.wake = () => {
        clearTimeout(timer);
        resolve();
      };
      if (this.isStopped) this.wake();
    });
  }
}

/** Whether the line tells of changed objects. */
export function isDelta(line: object | undefined): line is StreamLine {
  const { type, modelClass, modelJSONs } = (line ?? {}) as Partial<Delta>;
  return Boolean(type && modelClass && modelJSONs);
}

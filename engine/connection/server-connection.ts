import { isAwayBehindService, serverWords } from '../error-keys';
import type { EngineLog } from '../log';
import { LONGEST_PROOF, type ImapSession } from './imap-session';
import type { LoginJudge } from './login-judge';
import type { ReadingSession } from './reading-session';

const RETRY_SECONDS = [1, 2, 5, 10, 30, 60, 120, 300];
/** While no server answers at all: on a journey the line comes back at any moment, and nobody tells. */
const LONGEST_WAIT_FOR_LINE = 20;
/** A piece of work that has cost this many connections is given up: it may be what breaks them. */
const CONNECTIONS_PER_JOB = 3;
/** In milliseconds. The next piece of work often follows at once. */
const BEFORE_REST = 300;
/** When the server does not let the connection rest in its folder. */
const BEFORE_NEXT_REST = 30_000;
/** A connection dies at rest without a word. By now its first answer would be here, also to a small upload. */
const LONGEST_FIRST_ANSWER = 20_000;
const BETWEEN_LOOKS = 1000;

/** What is done first when several things wait for the connection. */
export type Urgency = 'reading' | 'task' | 'news' | 'background';
const ORDER: readonly Urgency[] = ['reading', 'task', 'news', 'background'];

export interface ServerConnectionOptions<Session extends ReadingSession> {
  readonly log: EngineLog;
  readonly name: string;
  open(): Promise<Session>;
  readonly judge: LoginJudge;
  readonly onUp: () => void;
  /** @param error why there is no connection, when one was tried */
  readonly onDown: (error?: unknown) => void;
  readonly onRefusedLogin: () => void;
  /** What to do with the connection while nothing waits. Without it, it is closed. */
  atRest?(session: Session): Promise<void>;
  /** How long to wait for more work before that; for connections that take long to open. */
  readonly beforeRest?: number;
  /** Does the work when the server allows no second connection. The last of them has to be up first. */
  readonly standIn?: ServerConnection<Session>;
  /** Closes connections that matter less, and returns whether there were any. */
  makeRoom?(): boolean;
}

/** The connection was lost while a piece of work was under way: it may be done, in part or not. */
export class ConnectionLost extends Error {}

interface Job<Session> {
  readonly urgency: Urgency;
  work(session: Session): Promise<void>;
  readonly fail: (error: unknown) => void;
}

/**
 * A connection to the mail server that comes back after every loss. Work waits here until there is
 * one, and is done piece by piece, the most urgent first.
 */
export class ServerConnection<Session extends ReadingSession = ImapSession> {
  private readonly jobs: Job<Session>[] = [];
  private session: Session | null = null;
  private opening = false;
  private working = false;
  private hasRested = false;
  private ended = false;
  /** Tries in a row that gave no connection. */
  private failures = 0;
  /** Connections in a row that ended before any work was done. */
  private inVain = 0;
  private losses = 0;
  private retryTimer: NodeJS.Timeout | undefined;
  private restTimer: NodeJS.Timeout | undefined;

  constructor(private readonly options: ServerConnectionOptions<Session>) {}

  get isUp(): boolean {
    return this.session?.isOpen ?? false;
  }

  /** Whether the server has refused the password when it was asked last. */
  get isLoginInDoubt(): boolean {
    return this.options.judge.isInDoubt;
  }

  /** How often an open connection has ended so far. When that changes while something goes on, the line is bad. */
  get lossCount(): number {
    return this.losses;
  }

  /**
   * Runs `work` with an open session. When the connection is lost on the way it runs again from the
   * start on the next one, so a second run must do no harm. Keep each piece short: more urgent ones
   * wait for its end.
   */
  async use<T>(urgency: Urgency, work: (session: Session) => Promise<T>): Promise<T> {
    for (let lost = 1; ; lost++) {
      try {
        return await this.once(urgency, work);
      } catch (error) {
        if (!(error instanceof ConnectionLost) || lost === CONNECTIONS_PER_JOB) throw error;
      }
    }
  }

  /** Like `use`, for work that has to look first what was done before the connection was lost. */
  once<T>(urgency: Urgency, work: (session: Session) => Promise<T>): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      this.add({ urgency, work: async session => resolve(await work(session)), fail: reject });
    });
  }

  /** For work that is about to come. */
  prepare(): void {
    void this.connect();
  }

  /** The connection that goes before this one is there. */
  follow(): void {
    if (this.jobs.length > 0) void this.work();
  }

  /** It comes back when there is work. */
  close(): void {
    this.session?.close();
  }

  /**
   * Connects now instead of waiting for the next try. Closes an open connection that is dead, and
   * resolves once that is known.
   */
  async wake(): Promise<void> {
    this.failures = this.inVain = 0;
    if (this.retryTimer) {
      clearTimeout(this.retryTimer);
      this.retryTimer = undefined;
    }
    if (!this.session?.isOpen) {
      if (this.isNeeded) void this.connect();
    } else if (this.working) await this.closeIfSilent(this.session).catch(() => undefined);
    else await this.use('news', session => session.proveAlive()).catch(() => undefined);
  }

  /** While a command is under way another one would only queue up behind it. */
  private async closeIfSilent(session: Session, patience = LONGEST_PROOF): Promise<void> {
    let before = await session.traffic();
    for (let waited = 0; waited < patience; waited += BETWEEN_LOOKS) {
      await new Promise(resolve => setTimeout(resolve, BETWEEN_LOOKS).unref());
      if (!this.working || !session.isOpen) return;
      const { received, underWay } = await session.traffic();
      // A last command may have got no further than the next device.
      const isGoingUp = underWay > 0 && underWay !== before.underWay;
      if (received !== before.received || isGoingUp) return;
      before = { received, underWay };
    }
    session.close();
  }

  end(): void {
    this.ended = true;
    clearTimeout(this.retryTimer);
    clearTimeout(this.restTimer);
    this.session?.close();
  }

  private add(job: Job<Session>): void {
    const place = this.jobs.findIndex(
      other => ORDER.indexOf(other.urgency) > ORDER.indexOf(job.urgency),
    );
    this.jobs.splice(place < 0 ? this.jobs.length : place, 0, job);
    void this.work();
  }

  private async work(): Promise<void> {
    if (this.working || this.ended) return;
    if (!this.session?.isOpen) {
      if (this.retryTimer) this.lendJobs();
      void this.connect();
      return;
    }
    this.working = true;
    clearTimeout(this.restTimer);
    if (this.hasRested) {
      this.closeIfSilent(this.session, LONGEST_FIRST_ANSWER).catch(() => undefined);
    }
    this.hasRested = false;
    try {
      // It may also end between two jobs, or while one needs nothing of it.
      while (this.session?.isOpen && this.jobs.length > 0) {
        await this.run(this.jobs.shift()!, this.session);
      }
    } finally {
      this.working = false;
    }
    if (this.session?.isOpen) this.restSoon();
    else this.comeBack();
  }

  private async run(job: Job<Session>, session: Session): Promise<void> {
    try {
      await job.work(session);
      // Not at the login already: some servers accept it and hang up at once.
      this.inVain = 0;
    } catch (error) {
      if (session.isOpen) job.fail(error);
      else job.fail(new ConnectionLost('The connection was lost', { cause: error }));
    }
  }

  private rest(): void {
    const { session } = this;
    const { atRest, log, name } = this.options;
    if (!session?.isOpen || this.working) return;
    if (!atRest) return session.close();
    this.hasRested = true;
    atRest(session).then(
      // It ends by itself too, whenever the library has made sure that the server is there.
      () => this.restSoon(),
      error => {
        if (session.isOpen) log.write(`${name}: the watch ended`, error);
        this.restSoon(BEFORE_NEXT_REST);
      },
    );
  }

  private restSoon(wait = this.options.beforeRest ?? BEFORE_REST): void {
    clearTimeout(this.restTimer);
    if (!this.ended) this.restTimer = setTimeout(() => this.rest(), wait);
  }

  private async connect(): Promise<void> {
    if (this.opening || this.ended || this.retryTimer || this.session?.isOpen) return;
    // Where the server has room for one only, nobody should wait for the reading of a whole mailbox.
    if (this.first !== this && !this.first.isUp) return;
    this.opening = true;
    // A server that never answers is as good as none.
    this.options.onDown();
    try {
      const session = await this.options.open();
      if (this.ended) return session.close();
      this.session = session;
      this.failures = 0;
      this.options.judge.succeeded();
      session.whenClosed(() => this.lost(session));
      this.options.onUp();
    } catch (error) {
      this.failed(error);
    } finally {
      this.opening = false;
    }
    if (this.session?.isOpen) void this.work();
  }

  private lost(session: Session): void {
    if (this.session !== session) return;
    this.session = null;
    this.losses++;
    if (this.ended) return;
    this.options.onDown();
    // While a job runs, it notices itself.
    if (!this.working) this.comeBack();
  }

  private get isNeeded(): boolean {
    return this.options.atRest !== undefined || this.jobs.length > 0;
  }

  private comeBack(): void {
    // A server that hangs up is noticed twice: by its goodbye, and when the line closes.
    if (this.isNeeded && !this.retryTimer) this.connectLater(waitAfter(this.inVain++));
  }

  private failed(error: unknown): void {
    if (this.ended) return;
    const answer = error instanceof Error && serverWords(error);
    const reason = answer ? `, the server says "${answer}"` : '';
    this.options.log.write(`${this.options.name}: cannot connect${reason}`, error);
    this.options.onDown(error);
    // Some servers refuse a connection too many in the same words as a wrong password.
    const hasRoomNow = this.options.makeRoom?.() ?? false;
    if (hasRoomNow) this.failures = 0;
    const verdict = this.helper || hasRoomNow ? 'other' : this.options.judge.failed(error);
    if (verdict === 'refused') return this.options.onRefusedLogin();
    this.lendJobs();
    // The hosted service has answered, and not the mail server.
    const isLeftAlone = answer && !isAwayBehindService(error);
    const longest = isLeftAlone ? Infinity : LONGEST_WAIT_FOR_LINE;
    this.connectLater(typeof verdict === 'number' ? verdict : waitAfter(this.failures++, longest));
  }

  private connectLater(wait: number): void {
    if (this.ended || this.retryTimer) return;
    this.retryTimer = setTimeout(() => {
      this.retryTimer = undefined;
      // Another connection may have done the work meanwhile.
      if (this.isNeeded) void this.connect();
    }, wait);
  }

  /** The next connection that is open and can do this one's work. */
  private get helper(): ServerConnection<Session> | undefined {
    const { standIn } = this.options;
    return standIn?.isUp ? standIn : standIn?.helper;
  }

  private get first(): ServerConnection<Session> {
    return this.options.standIn?.first ?? this;
  }

  private lendJobs(): void {
    const { helper } = this;
    if (helper) for (const job of this.jobs.splice(0)) helper.add(job);
  }
}

/** In milliseconds; `longest` in seconds. */
function waitAfter(failures: number, longest = Infinity): number {
  const seconds = RETRY_SECONDS[Math.min(failures, RETRY_SECONDS.length - 1)]!;
  // Spread, so that not every client returns in the same second after the server was down.
  return Math.min(seconds, longest) * 1000 * (0.75 + Math.random() / 2);
}

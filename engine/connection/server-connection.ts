import type { EngineLog } from '../log';
import type { ImapSession } from './imap-session';
import type { LoginJudge } from './login-judge';

const RETRY_SECONDS = [1, 2, 5, 10, 30, 60, 120, 300];
/** A piece of work that has cost this many connections is given up: it may be what breaks them. */
const CONNECTIONS_PER_JOB = 3;

/** What is done first when several things wait for the connection. */
export type Urgency = 'reading' | 'task' | 'news' | 'background';
const ORDER: readonly Urgency[] = ['reading', 'task', 'news', 'background'];

export interface ServerConnectionOptions {
  readonly log: EngineLog;
  readonly name: string;
  readonly open: () => Promise<ImapSession>;
  readonly judge: LoginJudge;
  readonly onUp: () => void;
  readonly onDown: (error: unknown) => void;
  readonly onRefusedLogin: () => void;
  /** What to do with the open connection while nothing waits. */
  readonly atRest?: (session: ImapSession) => Promise<void>;
  /** Does the work when the server allows no second connection. */
  readonly standIn?: ServerConnection;
}

interface Job {
  readonly urgency: Urgency;
  readonly work: (session: ImapSession) => Promise<void>;
  readonly fail: (error: unknown) => void;
  connectionsLost: number;
}

/**
 * A connection to the mail server that comes back after every loss. Work waits here until there is
 * one, and is done piece by piece, the most urgent first.
 */
export class ServerConnection {
  private readonly jobs: Job[] = [];
  private session: ImapSession | null = null;
  private opening = false;
  private working = false;
  private ended = false;
  private failures = 0;
  private retryTimer: NodeJS.Timeout | undefined;

  constructor(private readonly options: ServerConnectionOptions) {}

  get isUp(): boolean {
    return this.session?.isOpen ?? false;
  }

  /**
   * Runs `work` with an open session. When the connection is lost on the way it runs again from the
   * start on the next one, so it has to look first what is already done. Keep each piece short:
   * more urgent ones wait for its end.
   */
  use<T>(urgency: Urgency, work: (session: ImapSession) => Promise<T>): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      this.add({
        urgency,
        work: async session => resolve(await work(session)),
        fail: reject,
        connectionsLost: 0,
      });
    });
  }

  /** Connects now instead of waiting for the next try; proves that an open connection still lives. */
  async wake(): Promise<void> {
    this.failures = 0;
    if (this.retryTimer) {
      clearTimeout(this.retryTimer);
      this.retryTimer = undefined;
    }
    if (!this.isUp) void this.connect();
    else if (!this.working)
      await this.use('news', session => session.proveAlive()).catch(() => undefined);
  }

  /** Opens the connection without waiting for work. */
  start(): void {
    void this.connect();
  }

  end(): void {
    this.ended = true;
    clearTimeout(this.retryTimer);
    this.session?.close();
  }

  private add(job: Job): void {
    const place = this.jobs.findIndex(
      other => ORDER.indexOf(other.urgency) > ORDER.indexOf(job.urgency),
    );
    this.jobs.splice(place < 0 ? this.jobs.length : place, 0, job);
    void this.work();
  }

  private async work(): Promise<void> {
    if (this.working || this.ended) return;
    if (!this.session?.isOpen) {
      void this.connect();
      return;
    }
    this.working = true;
    try {
      for (let job = this.jobs.shift(); job; job = this.jobs.shift()) {
        if (!(await this.run(job, this.session))) break;
      }
    } finally {
      this.working = false;
    }
    if (this.session?.isOpen) this.rest(this.session);
    else this.connectLater(this.nextWait());
  }

  /** False when the connection was lost; then the job waits again, ahead of its equals. */
  private async run(job: Job, session: ImapSession): Promise<boolean> {
    try {
      await job.work(session);
      // Not at the login already: some servers accept it and hang up at once.
      this.failures = 0;
      return true;
    } catch (error) {
      if (session.isOpen) {
        job.fail(error);
        return true;
      }
      job.connectionsLost++;
      if (job.connectionsLost >= CONNECTIONS_PER_JOB) job.fail(error);
      else this.jobs.unshift(job);
      return false;
    }
  }

  private rest(session: ImapSession): void {
    this.options.atRest?.(session).catch(error => {
      if (!this.ended) this.options.log.write(`${this.options.name}: the watch ended`, error);
    });
  }

  private async connect(): Promise<void> {
    if (this.opening || this.ended || this.retryTimer || this.session?.isOpen) return;
    this.opening = true;
    try {
      const session = await this.options.open();
      if (this.ended) return session.close();
      this.session = session;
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

  private lost(session: ImapSession): void {
    if (this.session !== session) return;
    this.session = null;
    if (this.ended) return;
    this.options.log.write(`${this.options.name}: the connection was lost`);
    this.options.onDown(new Error('The connection was lost'));
    // While a job runs, it notices itself.
    if (!this.working) this.connectLater(this.nextWait());
  }

  private failed(error: unknown): void {
    if (this.ended) return;
    this.options.log.write(`${this.options.name}: cannot connect`, error);
    this.options.onDown(error);
    const verdict = this.options.judge.failed(error);
    if (verdict === 'refused') return this.options.onRefusedLogin();
    this.lendJobs();
    this.connectLater(typeof verdict === 'number' ? verdict : this.nextWait());
  }

  private connectLater(wait: number): void {
    if (this.ended || this.retryTimer) return;
    this.retryTimer = setTimeout(() => {
      this.retryTimer = undefined;
      void this.connect();
    }, wait);
  }

  private nextWait(): number {
    const seconds = RETRY_SECONDS[Math.min(this.failures++, RETRY_SECONDS.length - 1)];
    // Spread, so that not every client returns in the same second after the server was down.
    return seconds * 1000 * (0.75 + Math.random() / 2);
  }

  private lendJobs(): void {
    if (!this.options.standIn?.isUp) return;
    for (const job of this.jobs.splice(0)) this.options.standIn.add(job);
  }
}

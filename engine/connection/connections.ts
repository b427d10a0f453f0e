import type { Account } from '../account';
import { errorKeyOf, isRefusedBehindService, refusesCertificate } from '../error-keys';
import type { EngineLog } from '../log';
import type { ProcessState } from '../process-state';
import { ImapSession } from './imap-session';
import { LoginJudge } from './login-judge';
import type { OpenFolder } from './open-folder';
import type { ReadingSession } from './reading-session';
import { ServerConnection } from './server-connection';
import { ThreadedSession } from './threaded-session';

/** Shorter losses are not worth a notice on the person's screen. What keeps it away can change later. */
const BETWEEN_TELLINGS = 15_000;
const BETWEEN_WAKES = 2000;

const TURNED_AWAY = 'ErrorGmailExceededBandwidthLimit';

/** What waiting does not help against. */
const NO_REFUSALS = { isLoginRefused: false, isCertificateRefused: false };

export interface ConnectionsOptions {
  readonly account: Account;
  readonly log: EngineLog;
  readonly verbose: boolean;
  readonly processState: ProcessState;
  /** The folder to stay in while nothing waits; its changes arrive through `onInboxChange`. */
  readonly inboxPath: () => string | undefined;
  readonly onInboxChange: () => void;
  /** The inbox is being watched again: something may have happened there meanwhile. */
  readonly onInboxOpen: (inbox: OpenFolder) => void;
  /** The connection for what somebody waits for is there, for the first time or again. */
  readonly onServerUp: () => void;
  readonly onRefusedLogin: () => void;
}

/** The account's connections to its IMAP server, and what the client hears of them. */
export class Connections {
  readonly server: ServerConnection;
  readonly crawler: ServerConnection;
  readonly downloader: ServerConnection;
  readonly uploader: ServerConnection;
  readonly bulkReader: ServerConnection<ReadingSession>;
  private readonly all: readonly ServerConnection<ReadingSession>[];
  private tellTimer: NodeJS.Timeout | undefined;
  private refusals = NO_REFUSALS;
  private lastWake = 0;

  constructor(private readonly options: ConnectionsOptions) {
    const { account, log, verbose, inboxPath, onInboxChange, onInboxOpen } = options;
    const { onServerUp, onRefusedLogin } = options;
    const judge = new LoginJudge(account.wasRefused);
    const onChange = (path: string) => {
      if (path === inboxPath()) onInboxChange();
    };
    const shared = (name: string, onChangeThere?: (path: string) => void) => ({
      name,
      log,
      judge,
      onRefusedLogin,
      onUp: () => this.noteUp(),
      onDown: (error?: unknown) => this.noteDown(error),
      open: () =>
        ImapSession.open(account.imap, {
          log,
          name,
          verbose,
          ...(onChangeThere && { onChange: onChangeThere }),
        }),
    });
    this.server = new ServerConnection({
      ...shared('server', onChange),
      onUp: () => {
        this.noteUp();
        onServerUp();
        for (const connection of this.all) connection.follow();
      },
      makeRoom: () => {
        const others = this.all.filter(({ isUp }) => isUp);
        for (const connection of others) connection.close();
        return others.length > 0;
      },
      atRest: async session => {
        const path = inboxPath();
        if (path) await session.watch(path, onInboxOpen);
      },
    });
    this.crawler = new ServerConnection({ ...shared('crawler'), standIn: this.server });
    this.downloader = new ServerConnection({ ...shared('downloader'), standIn: this.crawler });
    this.uploader = new ServerConnection({ ...shared('uploader'), standIn: this.crawler });
    this.bulkReader = new ServerConnection<ReadingSession>({
      ...shared('bulk reader'),
      open: () => ThreadedSession.open(account.imap, { log, name: 'bulk reader', verbose }),
      // Its thread has to start as well.
      beforeRest: 3000,
      standIn: this.crawler,
    });
    this.all = [this.server, this.crawler, this.downloader, this.uploader, this.bulkReader];
  }

  /** The computer has slept, or is online again: every open connection may be dead. */
  wake(): void {
    // The client answers each regained connection by waking all engines.
    if (Math.abs(Date.now() - this.lastWake) < BETWEEN_WAKES) return;
    this.lastWake = Date.now();
    // Until one of them has proved that it lives, none may.
    this.tellLater();
    for (const connection of this.all) {
      void connection.wake().then(() => connection.isUp && this.noteUp());
    }
  }

  end(): void {
    clearInterval(this.tellTimer);
    for (const connection of this.all) connection.end();
  }

  private noteUp(): void {
    clearInterval(this.tellTimer);
    this.tellTimer = undefined;
    this.refusals = NO_REFUSALS;
    this.options.processState.note({
      connectionError: false,
      isLoginAwaited: false,
      ...NO_REFUSALS,
    });
  }

  private noteDown(error?: unknown): void {
    if (error !== undefined) {
      // A login that works would not take it back: only new mail does.
      if (errorKeyOf(error, 'imap') === TURNED_AWAY) {
        this.options.processState.note({ isTurnedAway: true });
      }
      this.refusals = {
        isLoginRefused: isRefusedBehindService(error),
        isCertificateRefused: refusesCertificate(error),
      };
    }
    if (!this.all.some(({ isUp }) => isUp)) this.tellLater();
  }

  private tellLater(): void {
    this.tellTimer ??= setInterval(() => {
      this.options.processState.note({ connectionError: true, ...this.refusals });
    }, BETWEEN_TELLINGS);
  }
}

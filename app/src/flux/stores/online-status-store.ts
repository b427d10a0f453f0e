import { QuenbyStore } from '../../global/quenby-store';
import { throttled } from '../../utils/throttle';
import { NO_OBSTACLES, type Obstacles, type ProcessState } from '../models/obstacles';
import { AccountStore } from './account-store';

const WAKE_CHECK_INTERVAL_MS = 5 * 60 * 1000;
/** A timer that is later than this has slept with the computer. */
const LATENESS_LIMIT_MS = 60 * 1000;
const WAKE_UP_INTERVAL_MS = 3000;

/**
 * Whether all accounts reach their mail servers. Only the main window hears of it; in the others
 * everybody counts as online.
 */
class OnlineStatus extends QuenbyStore {
  /** By account, as they were last told. */
  private readonly obstacles = new Map<string, Obstacles>();

  /** There may be a way out again: the engines shall not wait for their next try. */
  readonly onMayBeOnline = throttled(WAKE_UP_INTERVAL_MS, () =>
    AppEnv.drovanBridge.sendSyncMailNow(),
  );

  constructor() {
    super();
    this.listenTo(AccountStore, this.forgetStoppedAccounts);
    if (AppEnv.isMainWindow()) this.watchForSleep();
  }

  isOnline(): boolean {
    return this.firstWith('connectionError') === undefined;
  }

  /** Those that do not reach their servers for incoming mail. */
  offlineAccountIds(): string[] {
    return [...this.obstacles].flatMap(([id, { connectionError }]) => (connectionError ? id : []));
  }

  /** Whether the account reaches its server for incoming mail. */
  isAccountOnline(accountId: string): boolean {
    return !this.obstacles.get(accountId)?.connectionError;
  }

  /** Whether mail can be stored on this computer. */
  hasRoomOnDisk(): boolean {
    return this.firstWith('diskError') === undefined;
  }

  /** Whether Gmail answers an account no more for a while, since it has asked for too much. */
  isTurnedAway(): boolean {
    return this.firstWith('isTurnedAway') !== undefined;
  }

  /** The first hosted mailbox whose password its mail server refuses. */
  refusedAccountId(): string | undefined {
    return this.firstWith('isLoginRefused');
  }

  /** The first account whose mail server shows a certificate that is not trusted. */
  unprovenAccountId(): string | undefined {
    return this.firstWith('isCertificateRefused');
  }

  /** The first account whose mail server has no room for drafts and sent mail. */
  fullMailboxId(): string | undefined {
    return this.firstWith('isMailboxFull');
  }

  /** The first folder whose mail cannot be read, though its server is there. */
  unreadableFolder(): { readonly accountId: string; readonly path: string } | undefined {
    const accountId = this.firstWith('unreadableFolder');
    if (accountId === undefined) return undefined;
    return { accountId, path: this.obstacles.get(accountId)!.unreadableFolder! };
  }

  onSyncProcessStateReceived({ accountId, ...state }: ProcessState): void {
    const wasOnline = this.isAccountOnline(accountId);
    this.change(() => this.obstacles.set(accountId, { ...NO_OBSTACLES, ...state }));
    const isOnline = this.isAccountOnline(accountId);
    if (isOnline === wasOnline) return;
    console.warn(`Account ${accountId}: ${isOnline ? 'online' : 'offline'}`);
    if (isOnline) this.onMayBeOnline();
  }

  private firstWith(name: keyof Obstacles): string | undefined {
    for (const [accountId, obstacles] of this.obstacles) if (obstacles[name]) return accountId;
    return undefined;
  }

  /** No engine works for them any more that could say that all is well again. */
  private forgetStoppedAccounts(): void {
    this.change(() => {
      for (const id of this.obstacles.keys()) {
        if (AccountStore.accountForId(id)?.hasSyncStateError() !== false) this.obstacles.delete(id);
      }
    });
  }

  private change(update: () => void): void {
    const summary = () =>
      JSON.stringify([
        ...[
          this.offlineAccountIds(),
          this.hasRoomOnDisk(),
          this.refusedAccountId(),
          this.fullMailboxId(),
        ],
        ...[this.unprovenAccountId(), this.unreadableFolder(), this.isTurnedAway()],
      ]);
    const before = summary();
    update();
    if (summary() !== before) this.trigger();
  }

  private watchForSleep(): void {
    let expected = Date.now() + WAKE_CHECK_INTERVAL_MS;
    setInterval(() => {
      if (Date.now() > expected + LATENESS_LIMIT_MS) this.onMayBeOnline();
      expected = Date.now() + WAKE_CHECK_INTERVAL_MS;
    }, WAKE_CHECK_INTERVAL_MS);
  }
}

export const OnlineStatusStore = new OnlineStatus();

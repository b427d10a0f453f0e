import { QuenbyStore } from '../../global/quenby-store';
import { throttled } from '../../utils/throttle';
import { AccountStore } from './account-store';

const WAKE_CHECK_INTERVAL_MS = 5 * 60 * 1000;
/** A timer that is later than this has slept with the computer. */
const LATENESS_LIMIT_MS = 60 * 1000;
const WAKE_UP_INTERVAL_MS = 3000;

/** What a sync engine says about its connection to the mail server. */
export interface ProcessState {
  readonly accountId: string;
  readonly connectionError?: unknown;
}

/**
 * Whether all accounts reach their mail servers. Only the main window hears of it; in the others
 * everybody counts as online.
 */
class OnlineStatus extends QuenbyStore {
  private readonly offlineAccounts = new Set<string>();

  /** There may be a way out again: the engines shall not wait for their next try. */
  readonly onMayBeOnline = throttled(WAKE_UP_INTERVAL_MS, () =>
    AppEnv.drovanBridge.sendSyncMailNow(),
  );

  constructor() {
    super();
    this.listenTo(AccountStore, this.forgetRemovedAccounts);
    if (AppEnv.isMainWindow()) this.watchForSleep();
  }

  isOnline(): boolean {
    return this.offlineAccounts.size === 0;
  }

  onSyncProcessStateReceived({ accountId, connectionError }: ProcessState): void {
    const wasOffline = this.offlineAccounts.has(accountId);
    if (Boolean(connectionError) === wasOffline) return;
    this.change(() => {
      console.warn(`Account ${accountId}: ${wasOffline ? 'online' : 'offline'}`);
      if (wasOffline) {
        this.offlineAccounts.delete(accountId);
        this.onMayBeOnline();
      } else {
        this.offlineAccounts.add(accountId);
      }
    });
  }

  /** Nothing will ever report them online again. */
  private forgetRemovedAccounts(): void {
    this.change(() => {
      for (const id of this.offlineAccounts) {
        if (!AccountStore.accountForId(id)) this.offlineAccounts.delete(id);
      }
    });
  }

  private change(update: () => void): void {
    const wasOnline = this.isOnline();
    update();
    if (this.isOnline() !== wasOnline) this.trigger();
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

import { QuenbyStore } from '../../global/quenby-store';
import { throttled } from '../../utils/throttle';
import { AccountStore } from './account-store';

const WAKE_CHECK_INTERVAL_MS = 5 * 60 * 1000;
/** A timer that is later than this has slept with the computer. */
const LATENESS_LIMIT_MS = 60 * 1000;
const WAKE_UP_INTERVAL_MS = 3000;

/** What a sync engine says about the mail server and the disk. */
export interface ProcessState {
  readonly accountId: string;
  readonly connectionError?: unknown;
  /** The mail server has not let the engine in since it began. */
  readonly isLoginAwaited?: boolean;
  /** It can store nothing: the disk is full, or does not answer. */
  readonly diskError?: boolean;
  /** The mail server refuses drafts and copies of sent mail for want of room. */
  readonly isMailboxFull?: boolean;
  /** The path of a folder whose mail it cannot read, time after time. */
  readonly unreadableFolder?: string | null;
  /**
   * Only for mailboxes of the hosted service: it has a password that the mail server no longer takes. Of other
   * accounts the engine ends, and they are marked.
   */
  readonly isLoginRefused?: boolean;
  /** The mail server shows a certificate that nobody vouches for, or one that has expired. */
  readonly isCertificateRefused?: boolean;
}

/**
 * Whether all accounts reach their mail servers. Only the main window hears of it; in the others
 * everybody counts as online.
 */
class OnlineStatus extends QuenbyStore {
  private readonly offlineAccounts = new Set<string>();
  private readonly accountsWithoutRoom = new Set<string>();
  private readonly refusedAccounts = new Set<string>();
  private readonly unprovenAccounts = new Set<string>();
  private readonly fullMailboxes = new Set<string>();
  /** Paths, by account. */
  private readonly unreadableFolders = new Map<string, string>();
  private readonly affected = [
    this.offlineAccounts,
    this.accountsWithoutRoom,
    this.refusedAccounts,
    this.unprovenAccounts,
    this.fullMailboxes,
    this.unreadableFolders,
  ];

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
    return this.offlineAccounts.size === 0;
  }

  /** Whether the account reaches its server for incoming mail. */
  isAccountOnline(accountId: string): boolean {
    return !this.offlineAccounts.has(accountId);
  }

  /** Whether mail can be stored on this computer. */
  hasRoomOnDisk(): boolean {
    return this.accountsWithoutRoom.size === 0;
  }

  /** The first hosted mailbox whose password its mail server refuses. */
  refusedAccountId(): string | undefined {
    const [first] = this.refusedAccounts;
    return first;
  }

  /** The first account whose mail server shows a certificate that is not trusted. */
  unprovenAccountId(): string | undefined {
    const [first] = this.unprovenAccounts;
    return first;
  }

  /** The first account whose mail server has no room for drafts and sent mail. */
  fullMailboxId(): string | undefined {
    const [first] = this.fullMailboxes;
    return first;
  }

  /** The first folder whose mail cannot be read, though its server is there. */
  unreadableFolder(): { readonly accountId: string; readonly path: string } | undefined {
    const [first] = this.unreadableFolders;
    return first && { accountId: first[0], path: first[1] };
  }

  onSyncProcessStateReceived(state: ProcessState): void {
    const { accountId, connectionError, diskError, isLoginRefused, isMailboxFull } = state;
    const { isCertificateRefused, unreadableFolder } = state;
    this.change(() => {
      if (diskError) this.accountsWithoutRoom.add(accountId);
      else this.accountsWithoutRoom.delete(accountId);
      if (isLoginRefused) this.refusedAccounts.add(accountId);
      else this.refusedAccounts.delete(accountId);
      if (isCertificateRefused) this.unprovenAccounts.add(accountId);
      else this.unprovenAccounts.delete(accountId);
      if (isMailboxFull) this.fullMailboxes.add(accountId);
      else this.fullMailboxes.delete(accountId);
      if (unreadableFolder) this.unreadableFolders.set(accountId, unreadableFolder);
      else this.unreadableFolders.delete(accountId);
    });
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

  /** No engine works for them any more that could say that all is well again. */
  private forgetStoppedAccounts(): void {
    this.change(() => {
      for (const accounts of this.affected) {
        for (const id of accounts.keys()) {
          if (AccountStore.accountForId(id)?.hasSyncStateError() !== false) accounts.delete(id);
        }
      }
    });
  }

  private change(update: () => void): void {
    const summary = () =>
      JSON.stringify([
        ...[this.isOnline(), this.hasRoomOnDisk(), this.refusedAccountId(), this.fullMailboxId()],
        ...[this.unprovenAccountId(), this.unreadableFolder()],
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

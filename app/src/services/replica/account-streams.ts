/** Fills each account's part of the replica, and keeps it as it is on the hosted service. */
import type { ProcessState } from '../../flux/models/obstacles';
import { OnlineStatusStore } from '../../flux/stores/online-status-store';
import {
  ReplicaBootstrapStore,
  type BootstrapPhase,
} from '../../flux/stores/replica-bootstrap-store';
import { LogChannel } from '../../utils/log-channel';
import type { BrowserDatabase } from '../browser-database';
import { mailPath } from '../hosted-service/ask-service';
import { removeFormerAccounts } from './former-accounts';
import { awaitNoWord, rememberUndelivered } from './local-drafts';
import { BrowserMailStream } from './mail-stream';
import { repeatSaves } from './repeated-saves';
import { readNote, writeNote } from './replica-notes';
import {
  bootstrapFromSnapshot,
  fetchHeadCursor,
  finishBootstrap,
  rebuildSearchIndexIfDirty,
  unfinishedBootstrap,
} from './snapshot';
import { sweepAccountAfterSnapshot } from './snapshot-sweep';
import { rememberWriting } from './written-tasks';

/** Fewer missed changes are always read one by one. */
const MIN_GAP_TO_REBUILD = 1000;
/** A service that is started anew is back before anybody should worry. */
const FAILURES_TO_TELL = 3;

/** An event of the page: somebody should look which mailboxes the person still has. */
export const MAILBOX_GONE = 'quenby-mailbox-gone';

const narration = new LogChannel('quenby:boot');

const cursorKey = (accountId: string) => `cursor.${accountId}`;

/** One account while the page is open. */
export class AccountStream {
  /** None while the account is being filled. */
  stream: BrowserMailStream | null = null;
  /** Since the stream has last brought something. */
  private rebuilds = 0;
  private bootstrapRetries = 0;
  private isStopped = false;

  constructor(
    private readonly webDb: BrowserDatabase,
    readonly accountId: string,
  ) {}

  /** Resolves when the service has been asked. */
  async start(): Promise<void> {
    const { webDb, accountId } = this;
    // An open request falls silent without a word, which takes long to notice.
    addEventListener('offline', this.tellOffline);
    const [cursor, after] = await Promise.all([
      readNote(webDb, cursorKey(accountId)),
      unfinishedBootstrap(webDb, accountId),
      rememberUndelivered(webDb, accountId),
      rememberWriting(webDb, accountId),
    ]);
    if (cursor === null || after !== null) void this.rebuild(after);
    else void this.goOn(cursor);
  }

  /** For a mailbox that the person no longer has. */
  stop(): void {
    this.isStopped = true;
    this.stream?.stop();
    removeEventListener('offline', this.tellOffline);
    // Nobody shall be told of a connection that nothing needs.
    this.tellConnection(true);
    ReplicaBootstrapStore.clear(this.accountId);
  }

  private readonly tellOffline = () => this.tellConnection(false);

  private async goOn(cursor: string): Promise<void> {
    if (await this.isFarBehind(cursor)) return this.rebuild(null);
    this.follow(cursor);
    rebuildSearchIndexIfDirty(this.webDb, this.accountId).catch(() => {});
  }

  /** Reading all missed changes would take longer than reading the mailbox anew. */
  private async isFarBehind(cursor: string): Promise<boolean> {
    const { accountId } = this;
    const head = await fetchHeadCursor(accountId);
    const gap = head === null ? 0 : Number(head) - Number(cursor);
    if (gap < MIN_GAP_TO_REBUILD) return false;
    const [row] = await this.webDb.all(
      `SELECT (SELECT COUNT(*) FROM Thread WHERE accountId = ?1)
        + (SELECT COUNT(*) FROM Message WHERE accountId = ?1) AS count`,
      [accountId],
    );
    const count = row!['count'] as number;
    if (gap > count) {
      narration.log(
        `[mail] ${accountId}: ${gap} deltas behind vs ${count} local rows — rebuilding from snapshot`,
      );
    }
    return gap > count;
  }

  /** Does not give up: without a complete snapshot there is nothing that the stream could go on from. */
  private async rebuild(unfinished: string | null): Promise<void> {
    let after = unfinished;
    while (!this.isStopped) {
      const cursor = await this.readSnapshot(after);
      if (cursor !== null) {
        this.bootstrapRetries = 0;
        return this.follow(cursor);
      }
      this.bootstrapRetries += 1;
      const wait = Math.min(120_000, 3000 * this.bootstrapRetries);
      console.warn(
        `[mail] ${this.accountId}: bootstrap incomplete (attempt ${this.bootstrapRetries}), resuming in ${Math.round(wait / 1000)}s`,
      );
      await new Promise(resolve => setTimeout(resolve, wait));
      after = await unfinishedBootstrap(this.webDb, this.accountId);
    }
  }

  /** Gives the cursor from which the changes go on. */
  private async readSnapshot(after: string | null): Promise<string | null> {
    const { webDb, accountId } = this;
    this.setPhase('bootstrapping');
    awaitNoWord(accountId);
    const cursor = await bootstrapFromSnapshot(webDb, accountId, after, {
      onReady: () =>
        narration.log(`[mail] ${accountId}: replica seeded enough to show, still loading`),
    });
    if (cursor === null) {
      this.setPhase('stalled');
      return null;
    }
    // Its mail is being deleted. With a cursor it would count as complete, should the mailbox come back.
    if (this.isStopped) return null;
    try {
      const dropped = await sweepAccountAfterSnapshot(webDb, accountId);
      if (dropped > 0) {
        narration.log(`[mail] ${accountId}: rebuild dropped ${dropped} row(s) deleted while away`);
      }
    } catch (error) {
      // Old mail does less harm than to read everything once more.
      console.warn('[mail] sweep after snapshot failed:', (error as Error).message);
    }
    await finishBootstrap(webDb, accountId, cursor);
    rebuildSearchIndexIfDirty(webDb, accountId).catch(() => {});
    this.setPhase('catching-up');
    return cursor;
  }

  private follow(startCursor: string): void {
    if (this.isStopped) return;
    const { webDb, accountId } = this;
    this.stream = new BrowserMailStream({
      accountId,
      webDb,
      startCursor,
      url: mailPath(accountId, 'streaming'),
      onCursor: cursor => void writeNote(webDb, cursorKey(accountId), cursor),
      onBackfilled: () => {
        this.rebuilds = 0;
        this.setPhase('ready');
      },
      onCursorTooOld: () => void this.startAnew(),
      onGone: () => dispatchEvent(new Event(MAILBOX_GONE)),
      onConnected: () => {
        this.tellConnection(true);
        // What was written while the service could not be reached.
        void repeatSaves(webDb, accountId);
      },
      onProcessState: ({ connectionError, ...state }) =>
        this.tellConnection(!connectionError, state),
      onDisconnected: failures => {
        if (failures >= FAILURES_TO_TELL) this.tellConnection(false);
      },
    });
    void this.stream.start();
  }

  /** A snapshot that is being read goes on for a moment after the end. */
  private setPhase(phase: BootstrapPhase): void {
    if (!this.isStopped) ReplicaBootstrapStore.setPhase(this.accountId, phase);
  }

  private tellConnection(isConnected: boolean, state: Partial<ProcessState> = {}): void {
    const { accountId } = this;
    const connectionError = !isConnected;
    OnlineStatusStore.onSyncProcessStateReceived({ ...state, accountId, connectionError });
  }

  /** The service has forgotten how to get from the stream's cursor to now. */
  private async startAnew(): Promise<void> {
    this.stream = null;
    this.rebuilds += 1;
    this.setPhase('bootstrapping');
    if (this.rebuilds > 1) {
      const wait = Math.min(60_000, 2000 * this.rebuilds);
      await new Promise(resolve => setTimeout(resolve, wait));
    }
    await this.rebuild(null);
  }
}

/** Resolves when the service has been asked for all accounts' mail, which comes in its own time. */
export async function startAccountStreams(
  webDb: BrowserDatabase,
  accountIds: readonly string[],
): Promise<AccountStream[]> {
  if (!webDb.persistent) {
    console.warn('[quenby] local replica is in-memory (OPFS unavailable) — re-syncing each load');
  }
  for (const accountId of accountIds) localStorage.removeItem(`quenby.cursor.${accountId}`);
  const streams = accountIds.map(accountId => new AccountStream(webDb, accountId));
  await Promise.all(streams.map(stream => stream.start()));
  void forgetOthers(webDb, accountIds);
  return streams;
}

/**
 * Begins and ends streams while the page is open, until there is one for each of the accounts.
 *
 * @param streams changed in place
 */
export async function changeAccountStreams(
  webDb: BrowserDatabase,
  streams: AccountStream[],
  accountIds: readonly string[],
): Promise<void> {
  const former = streams.filter(({ accountId }) => !accountIds.includes(accountId));
  for (const stream of former) {
    stream.stop();
    streams.splice(streams.indexOf(stream), 1);
  }
  const known = streams.map(({ accountId }) => accountId);
  const added = accountIds
    .filter(id => !known.includes(id))
    .map(id => new AccountStream(webDb, id));
  streams.push(...added);
  await Promise.all(added.map(stream => stream.start()));
  if (former.length > 0) await forgetOthers(webDb, accountIds);
}

async function forgetOthers(webDb: BrowserDatabase, accountIds: readonly string[]) {
  await removeFormerAccounts(webDb, accountIds).catch(error =>
    console.warn('[mail] a former mailbox could not be removed:', (error as Error).message),
  );
}

import { DrovanProcess } from '../../drovan-process';
import { KeyManager } from '../../key-manager';
import type { Credentials } from '../../platform/application-requests';
import type { EngineEnd, EngineLineName } from '../../platform/host-requests';
import { throttled } from '../../utils/throttle';
import { Actions } from '../actions';
import { Account, type AccountSettings } from '../models/account';
import type { ClientMessage } from '../models/engine-protocol';
import { restAfterRefusal, restLeft, type LoginRest } from '../models/login-rest';
import { AccountStore } from '../stores/account-store';
import { IdentityStore } from '../stores/identity-store';
import { CrashTracker, relaunchDelayMs } from './crash-tracker';
import { DraftsOnDisk } from './drafts-on-disk';
import type { DraftSave } from './stored-draft-saves';
import { draftSaveIn, UnansweredTasks } from './unanswered-tasks';

/** An account as the engine gets it: in its JSON form, with its passwords. */
interface EngineRecord {
  readonly id: string;
  readonly emailAddress: string;
  readonly settings: AccountSettings & { readonly todo_sync?: boolean };
  readonly aliases: readonly string[];
  /** When the person has signed in last. */
  readonly authedAt?: number;
  /** The mail server has refused this very password when it was tried last. */
  readonly wasRefused?: boolean;
}

const ENSURE_INTERVAL_MS = 100;
/** Timers stand still while the computer sleeps. */
const LONGEST_TIMER_MS = 10 * 60 * 1000;
export const FORCE_RELAUNCH_MIN_INTERVAL_MS = 30 * 1000;

const REPEAT_NEWS: ClientMessage = { type: 'repeat-news' };

/** The engine's words for a login that was refused. Trying again at once would only lock the person out. */
const REFUSED_LOGIN = [
  'Response Code: 401',
  'Response Code: 403',
  'invalid_grant',
  'ErrorAuthentication',
];

/**
 * The sync engines of the main window: one for each account, never two. One that breaks down starts
 * again, after growing pauses, until it has done so too often.
 */
export class SyncEngines {
  /** By account. Also holds whoever keeps the place of an engine that must not start. */
  readonly clients = new Map<string, DrovanProcess>();
  private readonly crashes = new CrashTracker();
  /** Whose engine rests after a crash. Timers and no time of day, since the clock may be set back. */
  private readonly pauses = new Map<string, ReturnType<typeof setTimeout>>();
  private readonly lastForced = new Map<string, number>();
  /** Accounts whose refused password is being tried again, also while their engine only starts anew. */
  private readonly onTrial = new Set<string>();
  /** Accounts that were refused since the program has started. */
  private readonly refusedSinceStart = new Set<string>();
  private retryTimer: ReturnType<typeof setTimeout> | undefined;
  /** What no engine has got yet, by account: the next one gets it. */
  private readonly unsent = new Map<string, readonly ClientMessage[]>();
  private readonly unanswered = new UnansweredTasks();
  private readonly draftsOnDisk: DraftsOnDisk;
  private isNewsAwaited = false;

  /**
   * @param onDraftWaits called when a draft is on disk, for as long as its account has no engine
   * @param onCrash called when one may have stored more than it has told
   */
  constructor(
    private readonly onLines: (
      lines: readonly string[],
      first: EngineLineName,
      engine: DrovanProcess,
    ) => void,
    onDraftWaits: (save: DraftSave) => void,
    private readonly onCrash: () => void,
  ) {
    this.draftsOnDisk = new DraftsOnDisk(this.unanswered, onDraftWaits);
  }

  /**
   * Starts the engines that are missing, and stops those whose account has gone. One whose account has
   * been signed in anew starts again: it would go on with the former server and password. So does one with
   * other aliases: it would take mail from a new one for that of a stranger.
   */
  readonly ensure = throttled(ENSURE_INTERVAL_MS, () => void this.ensureNow());

  /** False when no engine serves the account, none is about to, and the message cannot wait. */
  send(accountId: string, message: ClientMessage): boolean {
    const client = this.clients.get(accountId);
    const account = AccountStore.accountForId(accountId);
    if (!client && this.unanswered.takeBackDraft(accountId, message)) {
      void this.draftsOnDisk.update(accountId);
      return true;
    }
    const save = draftSaveIn(message);
    const isServed = client !== undefined || account?.syncState === Account.SYNC_STATE_OK;
    if (!isServed && !(account && save)) return false;
    if (save) this.draftsOnDisk.replace(save.headerMessageId);
    this.unanswered.note(accountId, message);
    if (client) client.sendMessage(message);
    // It is still starting, or resting after a crash: what the person does meanwhile counts too.
    else this.keepForNext(accountId, [message]);
    if (save && !client?.isListening) void this.draftsOnDisk.update(accountId);
    return true;
  }

  /** From now on there is somebody to sort new mail: also what earlier engines have told of in vain. */
  repeatNews(): void {
    this.isNewsAwaited = true;
    for (const client of this.clients.values()) client.sendMessage(REPEAT_NEWS);
  }

  /** An engine has said something about a task: it has stored it, and no longer needs to get it. */
  noteAnswer(taskId: string): void {
    this.unanswered.noteAnswer(taskId);
    this.draftsOnDisk.noteAnswer(taskId);
  }

  /** The mail server has taken the account's password. */
  noteLetIn(accountId: string): void {
    this.onTrial.delete(accountId);
    if (AccountStore.accountForId(accountId)?.syncState === Account.SYNC_STATE_AUTH_FAILED) {
      Actions.updateAccount(accountId, { syncState: Account.SYNC_STATE_OK, syncError: null });
    }
  }

  /** Whether there are drafts that would be lost with this window. */
  hasUnsavedDrafts(): boolean {
    return AccountStore.accountIds().some(id =>
      this.unanswered.draftSavesFor(id).some(save => !this.draftsOnDisk.holds(save)),
    );
  }

  /** What no engine has stored yet, in its JSON form. */
  unansweredTasks(): object[] {
    return AccountStore.accountIds().flatMap(id => this.unanswered.tasksFor(id));
  }

  /** Also after too many crashes. False when the last time was only a moment ago. */
  async forceRelaunch(account: Account): Promise<boolean> {
    const last = this.lastForced.get(account.id) ?? -Infinity;
    if (performance.now() - last < FORCE_RELAUNCH_MIN_INTERVAL_MS) return false;
    this.lastForced.set(account.id, performance.now());
    clearTimeout(this.pauses.get(account.id));
    this.pauses.delete(account.id);

    const keys = await KeyManager._getKeyHash();
    await this.draftsOnDisk.recall(account.id);
    // First of all: a launch that is about to give up looks at them too.
    this.crashes.forget(await recordForSync(account, keys));
    const running = this.clients.get(account.id);
    if (running) running.kill();
    else await this.launch(account, keys);
    return true;
  }

  /** The person has signed in to the hosted service, or out of it: the engines start again. */
  followIdentity(): void {
    const id = IdentityStore.identityId();
    for (const client of this.clients.values()) {
      if (client.hasStarted && (client.identity?.id ?? null) !== id) client.kill();
    }
  }

  /**
   * Empties the account's cache. Its engine stops, and none starts before this is done.
   *
   * @param prepare what has to end before the cache is touched
   */
  async resetCache(account: Account, prepare: () => Promise<unknown>): Promise<void> {
    const former = this.clients.get(account.id);
    const client = createProcess();
    this.clients.set(account.id, client);
    former?.kill();
    try {
      client.account = await recordOf(account);
      client.identity = IdentityStore.identity();
      await prepare();
      await client.resetCache();
    } finally {
      this.release(account.id, client);
      setTimeout(this.ensure, 0);
    }
  }

  stopAll(): void {
    for (const client of this.clients.values()) client.kill();
    this.clients.clear();
  }

  private async ensureNow(): Promise<void> {
    const keys = await KeyManager._getKeyHash();
    await Promise.all(AccountStore.accounts().map(({ id }) => this.draftsOnDisk.recall(id)));
    const rests: number[] = [];
    for (const account of AccountStore.accounts()) {
      if (account.syncState === Account.SYNC_STATE_AUTH_FAILED) {
        if (account.syncError?.hadNoPassword && !(await hasPassword(account, keys))) continue;
        const rest = this.restOf(account);
        if (rest > 0) {
          rests.push(rest);
          continue;
        }
      }
      if (this.clients.has(account.id) || this.pauses.has(account.id)) continue;
      void this.launch(account, keys);
    }
    clearTimeout(this.retryTimer);
    if (rests.length > 0) {
      this.retryTimer = setTimeout(this.ensure, Math.min(...rests, LONGEST_TIMER_MS));
    }
    for (const [accountId, client] of this.clients) {
      const account = AccountStore.accountForId(accountId);
      if (!account || (client.hasStarted && !isUpToDate(client, account))) client.kill();
    }
  }

  /** How long its refused password is not to be tried again. */
  private restOf({ id, syncError }: Account): number {
    if (!syncError?.rest || this.onTrial.has(id)) return 0;
    return restLeft(syncError.rest, !this.refusedSinceStart.has(id));
  }

  private ensureAfter(pause: number, accountId: string): void {
    const timer = setTimeout(() => {
      this.pauses.delete(accountId);
      this.ensure();
    }, pause);
    this.pauses.set(accountId, timer);
  }

  private async launch(account: Account, keys: Credentials): Promise<void> {
    const client = createProcess();
    // Before anything is awaited: nobody else must start one for this account.
    this.clients.set(account.id, client);
    if (this.isNewsAwaited) client.sendMessage(REPEAT_NEWS);
    const unsent = this.unsent.get(account.id) ?? [];
    for (const message of [...this.unanswered.messagesFor(account.id), ...unsent]) {
      client.sendMessage(message);
    }
    this.unsent.delete(account.id);

    const record = await recordForSync(account, keys);
    if (client.wasKilled || this.crashes.hasTooManyCrashes(record)) {
      this.release(account.id, client);
      if (client.wasKilled) this.ensure();
      return;
    }

    // Until its server lets it in, the person still has to know of the refusal.
    const wasRefused = isRefused(account);
    if (wasRefused) this.onTrial.add(account.id);
    const served: EngineRecord = { ...record, wasRefused };
    client.account = served;
    client.identity = IdentityStore.identity();
    client.on('deltas', (lines, first) => this.onLines(lines, first, client));
    client.on('close', end => this.closed(client, record, end));
    client.sync();
    if (account.syncState !== Account.SYNC_STATE_OK && !wasRefused) {
      Actions.updateAccount(account.id, { syncState: Account.SYNC_STATE_OK, syncError: null });
    }
  }

  private closed(client: DrovanProcess, record: EngineRecord, end: EngineEnd): void {
    const { id } = record;
    if (!this.release(id, client)) return;
    // The program may end before the next one starts.
    void this.draftsOnDisk.update(id);
    if (client.wasKilled) {
      // Its account may be back, or it was only to start again.
      this.ensure();
      return;
    }
    console.log('Sync worker exited.', end);
    this.onCrash();
    const account = AccountStore.accountForId(id);
    if (account && !isUpToDate(client, account)) {
      // The person has signed in anew meanwhile: what was refused is no longer the password.
      this.ensure();
      return;
    }
    this.crashes.recordCrash(record);
    if (REFUSED_LOGIN.some(sign => end.error?.message.includes(sign))) {
      this.onTrial.delete(id);
      this.refusedSinceStart.add(id);
      const syncError = canSignIn(record)
        ? { ...end, rest: restAfterRefusal(account && formerRest(account)) }
        : { ...end, hadNoPassword: true };
      Actions.updateAccount(id, { syncState: Account.SYNC_STATE_AUTH_FAILED, syncError });
      return;
    }
    if (this.crashes.hasTooManyCrashes(record)) {
      Actions.updateAccount(id, { syncState: Account.SYNC_STATE_ERROR, syncError: end });
      return;
    }
    const pause = relaunchDelayMs(this.crashes.recentCrashes(record));
    if (pause > 0) this.ensureAfter(pause, id);
    else this.ensure();
  }

  /** Frees the account's place. False when the client no longer had it. */
  private release(accountId: string, client: DrovanProcess): boolean {
    if (AccountStore.accountForId(accountId)) {
      this.keepForNext(accountId, client.takeUnsentMessages());
    } else {
      this.unanswered.forget(accountId);
      this.draftsOnDisk.forget(accountId);
    }
    if (this.clients.get(accountId) !== client) return false;
    this.clients.delete(accountId);
    return true;
  }

  private keepForNext(accountId: string, messages: readonly ClientMessage[]): void {
    const unanswered = new Set(this.unanswered.messagesFor(accountId));
    const others = messages.filter(message => !unanswered.has(message));
    this.unsent.set(accountId, [...(this.unsent.get(accountId) ?? []), ...others]);
  }
}

function createProcess(): DrovanProcess {
  const verboseUntil = Number(AppEnv.config.get('core.sync.verboseUntil')) || 0;
  const verbose = verboseUntil > Date.now();
  if (verbose) console.log(`Verbose drovan logging is enabled until ${new Date(verboseUntil)}`);
  return new DrovanProcess({ verbose });
}

/** Whether the server has refused the password that the account still has. */
function isRefused({ syncState, syncError }: Account): boolean {
  return syncState === Account.SYNC_STATE_AUTH_FAILED && !syncError?.hadNoPassword;
}

/** An account that was signed in anew still has its old error, which no longer counts. */
function formerRest(account: Account): LoginRest | undefined {
  return isRefused(account) ? account.syncError?.rest : undefined;
}

function isUpToDate(client: DrovanProcess, account: Account): boolean {
  const { authedAt, aliases } = client.account as EngineRecord;
  return authedAt === account.toJSON().authedAt && String(aliases) === String(account.aliases);
}

/** Not while the keyring is locked or has not started yet, whatever is stored. */
function canSignIn({ settings }: Pick<EngineRecord, 'settings'>): boolean {
  return Boolean(settings.imap_password || settings.refresh_token);
}

async function hasPassword(account: Account, keys: Credentials): Promise<boolean> {
  return canSignIn(await KeyManager.insertAccountSecrets(account, keys));
}

async function recordForSync(account: Account, keys: Credentials): Promise<EngineRecord> {
  const { settings, ...others } = await recordOf(account, keys);
  return { ...others, settings: { ...settings, todo_sync: true } };
}

async function recordOf(account: Account, keys?: Credentials): Promise<EngineRecord> {
  const withSecrets = await KeyManager.insertAccountSecrets(account, keys);
  return withSecrets.toJSON() as unknown as EngineRecord;
}

import { identityToken, makeRequest } from '../flux/quenby-api-request';
import type { APIError } from '../flux/errors';
import type { Account } from '../flux/models/account';
import { AccountStore } from '../flux/stores/account-store';
import { CategoryStore } from '../flux/stores/category-store';
import { DatabaseStore } from '../flux/stores/database-store';
import { IdentityStore } from '../flux/stores/identity-store';
import { MailRulesStore } from '../flux/stores/mail-rules-store';
import { isBrowser } from '../platform/current-platform';
import { keptStorage } from '../platform/kept-storage';
import { debounced } from '../utils/debounce';
import { mergeById } from '../utils/merge-by-id';
import type { MailRule } from './mail-rule';
import { renamedFoldersIn, withRenamedFolders, type RenamedFolder } from './renamed-folders';

/** The version on which this client and the service last agreed, by address. */
const SYNCED = 'quenby.rules.synced.';
/** Its rules, against which later changes are merged. */
const AGREED = 'quenby.rules.agreed.';
/** The new names that this client has heard of: another one may go on naming a folder as it was. */
const RENAMED = 'quenby.rules.renamed';
const MOST_RENAMED = 200;
/** Set while changes wait to be sent, also over restarts. */
const DIRTY = 'quenby.rules.dirty.';

const START_DELAY_MS = { browser: 1000, desktop: 5000 };
const PUSH_DELAY_MS = 3000;
const BETWEEN_LOOKS_MS = 10_000;

/** The service's answer to a list that was made from an older one than it has. */
const CHANGED_MEANWHILE = 409;

interface StoredRules {
  readonly rules?: readonly MailRule[];
  /** Differs for each list that was ever stored. Missing when there is none. */
  readonly updatedAt?: string | null;
}

/**
 * Keeps the rules of each address on the hosted service, so that they follow the person to other
 * computers. Where several have changed the list, each keeps its own changes.
 */
class RemoteRules {
  private isStarted = false;
  private isPulling = false;
  /** The rules of each account as they were last seen, as text. */
  private readonly lastSeen = new Map<string, string>();
  private readonly pushSoon = debounced(PUSH_DELAY_MS, () => void this.pushChanges());
  private lastPush: Promise<void> = Promise.resolve();
  /** When the list of each account was last asked for on account of new mail. */
  private readonly lookedAt = new Map<string, number>();

  start(): void {
    if (this.isStarted) return;
    this.isStarted = true;
    this.noteNewAccounts();
    AccountStore.listen(() => {
      const added = this.noteNewAccounts();
      // Before the person makes rules for it: the list from the service would take their place.
      if (this.isPulling) void eachInTurn(added, account => this.pull(account));
    });
    MailRulesStore.listen(() => this.noteChanges());
    // Each computer follows by itself. As a change of the person's it would outweigh that another one has deleted the rule.
    DatabaseStore.listen(record => {
      const folders = renamedFoldersIn(record);
      if (folders.length === 0) return;
      const known = [...renamedFolders(), ...folders].slice(-MOST_RENAMED);
      keptStorage.setItem(RENAMED, JSON.stringify(known));
      for (const key of AccountStore.accounts().map(keyOf)) {
        const agreed = agreedRules(key);
        const renamed = withRenamedFolders(agreed, folders);
        if (renamed !== agreed) keptStorage.setItem(AGREED + key, JSON.stringify(renamed));
      }
    });
    setTimeout(
      () => {
        this.isPulling = true;
        this.refresh();
      },
      isBrowser() ? START_DELAY_MS.browser : START_DELAY_MS.desktop,
    );
  }

  refresh(): void {
    void eachInTurn(AccountStore.accounts(), account => this.pull(account));
  }

  async follow(accountIds: readonly string[]): Promise<void> {
    // Until the person is known, the service has no list for them.
    await IdentityStore.fetchIdentity();
    const now = Date.now();
    const isDue = ({ id }: Account) =>
      accountIds.includes(id) && Math.abs(now - (this.lookedAt.get(id) ?? 0)) > BETWEEN_LOOKS_MS;
    const due = AccountStore.accounts().filter(isDue);
    for (const { id } of due) this.lookedAt.set(id, now);
    await eachInTurn(due, account => this.pull(account));
  }

  private noteNewAccounts(): Account[] {
    const added = AccountStore.accounts().filter(({ id }) => !this.lastSeen.has(id));
    for (const { id } of added) this.lastSeen.set(id, textOfRules(id));
    return added;
  }

  private noteChanges(): void {
    const changed = AccountStore.accounts().filter(
      ({ id }) => this.lastSeen.get(id) !== textOfRules(id),
    );
    for (const account of changed) {
      this.lastSeen.set(account.id, textOfRules(account.id));
      keptStorage.setItem(DIRTY + keyOf(account), '1');
    }
    if (changed.length > 0) this.pushSoon();
  }

  private pushChanges(): Promise<void> {
    return eachInTurn(AccountStore.accounts().filter(isDirty), account => this.push(account));
  }

  private async pull(account: Account): Promise<void> {
    const key = keyOf(account);
    if (isDirty(account)) return this.push(account);
    const agreed = keptStorage.getItem(SYNCED + key);
    const answer = await storedRules(account);
    // Somebody who has changed a rule meanwhile would lose it.
    if (!answer || isDirty(account) || keptStorage.getItem(SYNCED + key) !== agreed) return;
    const { rules = [], updatedAt } = answer;
    if (!updatedAt) {
      if (MailRulesStore.rulesForAccountId(account.id).length > 0) await this.push(account);
      return;
    }
    noteAgreement(key, { rules, updatedAt });
    const adopted = rulesOf(account, rules);
    // Also when the computer went down before it had stored what it took over.
    if (JSON.stringify(adopted) === textOfRules(account.id)) return;
    this.adopt(account, adopted);
    console.info(`[rules-sync] adopted ${adopted.length} rule(s) for ${key}`);
  }

  private adopt({ id }: Account, rules: MailRule[]): void {
    // First, or the store's news would count as a change to be sent.
    this.lastSeen.set(id, JSON.stringify(rules));
    MailRulesStore._replaceRulesForAccount(id, rules);
  }

  /** One after the other: an older list must not arrive last. */
  private push(account: Account): Promise<void> {
    const push = this.lastPush.then(() => this.sendRules(account));
    this.lastPush = push.catch(() => {});
    return push;
  }

  private async sendRules(account: Account): Promise<void> {
    const key = keyOf(account);
    const stored = await storedRules(account);
    if (!stored) return;
    const { updatedAt: since = null } = stored;
    if (since !== null && since !== keptStorage.getItem(SYNCED + key)) {
      const [agreed, there] = [agreedRules(key), stored.rules ?? []];
      const here = MailRulesStore.rulesForAccountId(account.id);
      this.adopt(account, mergeById(rulesOf(account, agreed), here, rulesOf(account, there)));
    }
    const rules = MailRulesStore.rulesForAccountId(account.id);
    const sent = JSON.stringify(rules);
    let answer: StoredRules | undefined;
    try {
      answer = await request<StoredRules>('PUT', key, { rules, since });
    } catch (error) {
      if (((error as Error).cause as APIError | undefined)?.statusCode !== CHANGED_MEANWHILE)
        throw error;
      return this.sendRules(account);
    }
    if (!answer) return;
    noteAgreement(key, { rules, updatedAt: answer.updatedAt });
    if (textOfRules(account.id) === sent) keptStorage.removeItem(DIRTY + key);
    console.info(`[rules-sync] pushed ${rules.length} rule(s) for ${key}`);
  }
}

const remoteRules = new RemoteRules();

/** In the window that runs the rules. */
export function startMailRulesRemoteSync(): void {
  remoteRules.start();
}

/** Fetches what other computers have changed. */
export function refreshMailRulesFromServer(): void {
  remoteRules.refresh();
}

/**
 * The same for accounts with new mail, unless that was done a moment ago. A forward that was deleted on one
 * computer would otherwise go on from the next.
 */
export function followRemoteRules(accountIds: readonly string[]): Promise<void> {
  return remoteRules.follow(accountIds);
}

/** An address is the same everywhere; an account has another id on each computer. */
function keyOf({ emailAddress }: Account): string {
  return (emailAddress ?? '').toLowerCase();
}

/** As this computer knows the account. */
function rulesOf({ id: accountId }: Account, rules: readonly MailRule[]): MailRule[] {
  return rules.map(rule => ({ ...rule, accountId }));
}

function noteAgreement(key: string, { rules, updatedAt }: StoredRules): void {
  keptStorage.setItem(SYNCED + key, updatedAt!);
  keptStorage.setItem(AGREED + key, JSON.stringify(rules));
}

/** None for a list that an earlier version has agreed on: then the rules of both sides stay. */
function agreedRules(key: string): readonly MailRule[] {
  return JSON.parse(keptStorage.getItem(AGREED + key) ?? '[]');
}

function renamedFolders(): readonly RenamedFolder[] {
  return JSON.parse(keptStorage.getItem(RENAMED) ?? '[]');
}

/** With the folders as this client knows them. Otherwise a former name would count as somebody's newer wish. */
async function storedRules(account: Account): Promise<StoredRules | undefined> {
  const stored = await request<StoredRules>('GET', keyOf(account));
  if (!stored?.rules) return stored;
  // There may be another folder of that name by now.
  const gone = renamedFolders().filter(({ was }) => !CategoryStore.byId(account, was));
  return { ...stored, rules: withRenamedFolders(stored.rules, gone) };
}

function isDirty(account: Account): boolean {
  return keptStorage.getItem(DIRTY + keyOf(account)) !== null;
}

function textOfRules(accountId: string): string {
  return JSON.stringify(MailRulesStore.rulesForAccountId(accountId));
}

/** Nothing when nobody is signed in. */
async function request<Answer>(
  method: 'GET' | 'PUT',
  key: string,
  body?: object,
): Promise<Answer | undefined> {
  if (!identityToken()) return undefined;
  const path = `/v1/mailrules/${encodeURIComponent(key)}`;
  try {
    return await makeRequest<Answer>({ server: 'identity', method, path, body });
  } catch (error) {
    const { statusCode } = error as APIError;
    if (!statusCode) throw error;
    throw new Error(`mailrules ${method}: HTTP ${statusCode}`, { cause: error });
  }
}

/** One that fails is tried again later, and does not hold up the others. */
async function eachInTurn(
  accounts: readonly Account[],
  act: (account: Account) => Promise<void>,
): Promise<void> {
  for (const account of accounts) {
    try {
      await act(account);
    } catch (error) {
      console.warn(`[rules-sync] ${account.emailAddress}: ${(error as Error).message}`);
    }
  }
}

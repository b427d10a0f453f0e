import { AccountStore } from '../flux/stores/account-store';
import { keptStorage } from '../platform/kept-storage';
import { isWherePublished, notePlaceOfRules, publishedScript } from './published-script';

/** What the mail server of an account carries out of the person's rules. */
export interface SievePublishStatus {
  /** The rules that the last successful publication put on the server. */
  readonly serverRuleIds: ReadonlySet<string>;
  /** Why other enabled rules run only on this computer, by their ids. */
  readonly localReasons: ReadonlyMap<string, string>;
  /** What went wrong at the last attempt. */
  readonly lastError: string | null;
  /** Whether the last attempt succeeded. */
  readonly published: boolean;
}

const OWNED = 'quenby.sieve.owned.';
const SINCE = 'quenby.sieve.since.';

const NOTHING_PUBLISHED: SievePublishStatus = {
  serverRuleIds: new Set(),
  localReasons: new Map(),
  lastError: null,
  published: false,
};

let known: Map<string, SievePublishStatus> | undefined;

/** Whether a mail server carries the rule out, so that nobody else may do it to new mail. */
export function isServerOwnedRule(ruleId: string): boolean {
  return [...statuses().keys()].some(accountId =>
    sieveStatusForAccount(accountId)!.serverRuleIds.has(ruleId),
  );
}

/** When the server got the rule: mail that is older may have come in without it. */
export function serverRuleSince(accountId: string, ruleId: string): number {
  return sinceOf(accountId)[ruleId] ?? 0;
}

/** Null when nothing is known of the account. */
export function sieveStatusForAccount(accountId: string): SievePublishStatus | null {
  const status = statuses().get(accountId);
  if (!status) return null;
  // Somebody who has moved to another server has left the script behind.
  return isWherePublished({ accountId, host: hostOf(accountId) })
    ? status
    : { ...status, serverRuleIds: NOTHING_PUBLISHED.serverRuleIds };
}

export function changeStatus(accountId: string, change: Partial<SievePublishStatus>): void {
  const status = sieveStatusForAccount(accountId) ?? NOTHING_PUBLISHED;
  statuses().set(accountId, { ...status, ...change });
}

/** The script that was last published where the account's mail lies; null when none was. */
export function lastPublished(accountId: string): string | null {
  return publishedScript({ accountId, host: hostOf(accountId) });
}

/** Also for the next start: mail may arrive before the server has been asked. */
export function keepServerRules(accountId: string, ruleIds: readonly string[]): void {
  notePlaceOfRules(accountId, hostOf(accountId) ?? '');
  keptStorage.setItem(OWNED + accountId, JSON.stringify(ruleIds));
  const before = sieveStatusForAccount(accountId)?.serverRuleIds;
  const since = ruleIds.map(id => [
    id,
    before?.has(id) ? serverRuleSince(accountId, id) : Date.now(),
  ]);
  keptStorage.setItem(SINCE + accountId, JSON.stringify(Object.fromEntries(since)));
  changeStatus(accountId, { serverRuleIds: new Set(ruleIds) });
}

/** The server has lost them: whatever happens next, they run here. */
export function forgetServerRules(accountId: string): void {
  keptStorage.removeItem(OWNED + accountId);
  changeStatus(accountId, { serverRuleIds: NOTHING_PUBLISHED.serverRuleIds });
}

const lapsed = new Set<string>();

/** The server was found without any of our rules, and gets them again. Some mail has come in unsorted. */
export function noteLapse(accountId: string): void {
  lapsed.add(accountId);
}

/** Whether there was one since the last call. */
export function takeLapse(accountId: string): boolean {
  return lapsed.delete(accountId);
}

/** Milliseconds by rule. */
function sinceOf(accountId: string): Readonly<Record<string, number>> {
  return JSON.parse(keptStorage.getItem(SINCE + accountId) ?? '{}');
}

/** Undefined while the account is unknown. */
function hostOf(accountId: string): string | undefined {
  const account = AccountStore.accountForId(accountId);
  return account && (account.settings.imap_host ?? '');
}

/** Each window reads once what earlier ones have left. */
function statuses(): Map<string, SievePublishStatus> {
  if (known) return known;
  known = new Map();
  try {
    for (const key of keptStorage.keys().filter(name => name.startsWith(OWNED))) {
      const serverRuleIds = new Set<string>(JSON.parse(keptStorage.getItem(key)!));
      known.set(key.slice(OWNED.length), { ...NOTHING_PUBLISHED, serverRuleIds });
    }
  } catch (error) {
    console.warn(`[sieve] could not hydrate ownership: ${(error as Error).message}`);
  }
  return known;
}

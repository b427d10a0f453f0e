import { AccountStore } from '../flux/stores/account-store';
import { CategoryStore } from '../flux/stores/category-store';
import { MailRulesStore } from '../flux/stores/mail-rules-store';
import { MailRulesProcessor } from '../mail-rules/mail-rules-processor';
import { followRemoteRules } from '../mail-rules/remote-rules';
import { isBrowser } from '../platform/current-platform';
import { ExponentialBackoffScheduler } from '../utils/backoff-scheduler';
import { canGoOn, doubtServerState, hasTold, isPlaceTaken, publishRules } from './publish-rules';
import { changeStatus, sieveStatusForAccount, type SievePublishStatus } from './publish-status';

export {
  isServerOwnedRule,
  sieveStatusForAccount,
  type SievePublishStatus,
} from './publish-status';

const CHANGE_DELAY_MS = 2000;
const START_DELAY_MS = { browser: 500, desktop: 5000 };
const WAIT_FOR_ACCOUNTS_MS = 1500;
const MOST_WAITS_FOR_ACCOUNTS = 20;
const MINUTE_MS = 60_000;
const BETWEEN_LOOKS_MS = 5 * MINUTE_MS;
/** New mail is sorted by what is known when a server takes longer. */
const LONGEST_LOOK_MS = 5000;
/** As long as the hosted service is not there, mail servers can still be asked. */
const LONGEST_QUESTION_MS = 2000;

const LONGEST_UNLOAD_WAIT_MS = 5000;

let isStarted = false;
/** The person has changed a rule, and its server does not know of it yet. */
let isChangeWaiting = false;
let timer: ReturnType<typeof setTimeout> | undefined;
let waitsForAccounts = 0;
const retries = new ExponentialBackoffScheduler({
  baseDelay: MINUTE_MS,
  maxDelay: 60 * MINUTE_MS,
  jitter: false,
});
/** The last publication of each account: the next one waits for it. */
const publications = new Map<string, Promise<boolean>>();
/** When each account's server was last asked whether it still has our rules. */
const lookedAt = new Map<string, number>();
let laterLook: ReturnType<typeof setTimeout> | undefined;

/** Keeps the rules on the mail servers as the person has them here. For one window only. */
export function startSieveRulesSync(): void {
  if (isStarted) return;
  isStarted = true;
  let known = JSON.stringify(MailRulesStore.rules());
  // The store also tells of other things, such as how far an inbox has been processed.
  MailRulesStore.listen(() => {
    const rules = JSON.stringify(MailRulesStore.rules());
    if (rules === known) return;
    known = rules;
    isChangeWaiting = true;
    publishAllSoon();
  });
  let accounts = String(AccountStore.accountIds());
  AccountStore.listen(() => {
    const ids = String(AccountStore.accountIds());
    if (ids === accounts) return;
    accounts = ids;
    // One that was removed and added again still has its rules, which have left its server.
    publishAllSoon();
  });
  CategoryStore.listen(() => {
    if (AccountStore.accountIds().some(canGoOn)) publishAllSoon();
  });
  window.addEventListener('browser-window-focus', () => void lookAgain(AccountStore.accountIds()));
  MailRulesProcessor.beforeNews = accountIds => {
    lookLater();
    return withinLimit(learnOfOthers(accountIds), LONGEST_LOOK_MS);
  };
  AppEnv.onBeforeUnload(mayUnload);
  publishAllSoon(isBrowser() ? START_DELAY_MS.browser : START_DELAY_MS.desktop);
}

/** Resolves with what came of it, whatever that is. */
export async function publishAccountNow(accountId: string): Promise<SievePublishStatus> {
  await publish(accountId);
  changeStatus(accountId, {});
  return sieveStatusForAccount(accountId)!;
}

/** A forward that the person has just deleted would go on until the next start. */
function mayUnload(done: () => void): boolean {
  if (!isChangeWaiting) return true;
  clearTimeout(timer);
  void withinLimit(publishAll(), LONGEST_UNLOAD_WAIT_MS).then(() => {
    // What the servers could not be told is tried again after the next start.
    isChangeWaiting = false;
    done();
  });
  return false;
}

function publishAllSoon(delay = CHANGE_DELAY_MS): void {
  clearTimeout(timer);
  timer = setTimeout(() => void publishAll(), delay);
}

async function publishAll(): Promise<void> {
  const accountIds = AccountStore.accountIds();
  if (accountIds.length === 0 && waitsForAccounts < MOST_WAITS_FOR_ACCOUNTS) {
    waitsForAccounts += 1;
    publishAllSoon(WAIT_FOR_ACCOUNTS_MS);
    return;
  }
  const thisRun = timer;
  let isWorthAnotherTry = false;
  const unknown = accountIds.filter(id => !hasTold(id));
  for (const accountId of accountIds) {
    if (await publish(accountId)) isWorthAnotherTry = true;
  }
  haveLooked(unknown);
  if (timer === thisRun) isChangeWaiting = false;
  if (!isWorthAnotherTry) retries.reset();
  else if (timer === thisRun) publishAllSoon(retries.nextDelay());
}

/** What the person has changed on other computers holds for the mail that comes now. */
async function learnOfOthers(accountIds: readonly string[]): Promise<void> {
  const textOf = (id: string) => JSON.stringify(MailRulesStore.rulesForAccountId(id));
  const known = new Map(accountIds.map(id => [id, textOf(id)]));
  await withinLimit(followRemoteRules(accountIds), LONGEST_QUESTION_MS);
  const changed = accountIds.filter(id => textOf(id) !== known.get(id));
  // The other computer has told the mail server already, which may carry out the new ones.
  for (const id of changed) doubtServerState(id);
  await Promise.all(changed.map(publish));
  await lookAgain(accountIds);
}

function withinLimit(work: Promise<void>, milliseconds: number): Promise<void> {
  const limit = new Promise<void>(resolve => setTimeout(resolve, milliseconds));
  return Promise.race([work, limit]);
}

/**
 * Rules that another computer has replaced on the server run here from then on. Nobody tells us of that, so
 * we ask when it matters, but not for each message. It also tells when the server has room for ours again.
 */
async function lookAgain(accountIds: readonly string[]): Promise<void> {
  const now = Date.now();
  const due = accountIds.filter(
    id =>
      (sieveStatusForAccount(id)?.serverRuleIds.size || isPlaceTaken(id)) &&
      Math.abs(now - (lookedAt.get(id) ?? 0)) > BETWEEN_LOOKS_MS,
  );
  if (due.length === 0) return;
  for (const id of due) {
    lookedAt.set(id, now);
    doubtServerState(id);
  }
  await Promise.all(due.map(publish));
  haveLooked(due);
}

function haveLooked(accountIds: readonly string[]): void {
  // The rules are the same, but some may run elsewhere now.
  MailRulesStore.trigger();
  MailRulesProcessor.serversWereAsked(accountIds.filter(hasTold));
}

/** What comes now may be the last mail for hours, and the rules may have been replaced a moment ago. */
function lookLater(): void {
  laterLook ??= setTimeout(() => {
    laterLook = undefined;
    void lookAgain(AccountStore.accountIds());
  }, BETWEEN_LOOKS_MS + 1000);
}

/** One at a time for each account, so that the latest rules are those that stay on the server. */
function publish(accountId: string): Promise<boolean> {
  const publication = (publications.get(accountId) ?? Promise.resolve()).then(() =>
    publishRules(accountId, MailRulesStore.rulesForAccountId(accountId)),
  );
  publications.set(accountId, publication);
  return publication;
}

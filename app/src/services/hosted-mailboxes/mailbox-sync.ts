import { HAS_HOSTED_SERVICE } from '../../config/service-addresses';
import { Actions } from '../../flux/actions';
import type { APIError } from '../../flux/errors';
import type { Account } from '../../flux/models/account';
import { AccountStore } from '../../flux/stores/account-store';
import { IdentityStore } from '../../flux/stores/identity-store';
import { localized } from '../../intl';
import { NativeNotifications } from '../../native-notifications';
import { followService } from './follow-service';
import { buildKestovaAccount, notReadyYet } from './hosted-account';
import { isKestovaHosted } from './is-kestova-hosted';
import { LostSessionStore } from './lost-session-store';
import {
  keepLinksOf,
  keepRemoved,
  links,
  markLinked,
  noteRemoved,
  removedMailboxes,
} from './mailbox-links';
import { fetchServerMailboxes, type HostedMailbox } from './mailbox-lists';
import { planSync } from './sync-plan';

const FIRST_SYNC_AFTER_MS = 20_000;
const SYNC_EVERY_MS = 15 * 60_000;

/** The addresses of what a run has done. */
export interface MailboxSyncResult {
  readonly added: readonly string[];
  readonly removed: readonly string[];
  /** Tried again by the next run. */
  readonly failed: readonly string[];
  /** Whether the service no longer knows this computer. */
  readonly signedOut: boolean;
}

const NOTHING: MailboxSyncResult = { added: [], removed: [], failed: [], signedOut: false };

let running: Promise<MailboxSyncResult> | null = null;
let isStarted = false;

export async function addKestovaMailbox(mailbox: HostedMailbox): Promise<Account> {
  const account = await buildKestovaAccount(mailbox);
  await AccountStore.addAccount(account);
  markLinked(account.id, mailbox.accountId);
  return account;
}

/** For a mailbox that the service lists since a moment ago. */
export async function addOnThisComputer(emailAddress: string): Promise<Account> {
  const address = emailAddress.toLowerCase();
  const all = await fetchServerMailboxes();
  const mailbox = all.find(one => one.emailAddress.toLowerCase() === address);
  if (!mailbox) throw notReadyYet();
  return addKestovaMailbox(mailbox);
}

/** Those that the person has removed here and still has at the service. */
export async function fetchRemoved(): Promise<readonly HostedMailbox[]> {
  const removed = removedMailboxes();
  if (removed.length === 0) return [];
  const all = await fetchServerMailboxes();
  return all.filter(({ accountId }) => removed.includes(accountId));
}

/** Gives the person here what they were given at the service, and takes away what they lost there. */
export function syncKestovaMailboxes(): Promise<MailboxSyncResult> {
  running ??= runSync().finally(() => (running = null));
  return running;
}

/** In the desktop's main window, for as long as it is open. */
export function startKestovaMailboxSync(): void {
  if (isStarted || !HAS_HOSTED_SERVICE) return;
  isStarted = true;
  Actions.removeAccount.listen(noteRemoved);
  const sync = () => void syncKestovaMailboxes().catch(AppEnv.reportError);
  setTimeout(sync, FIRST_SYNC_AFTER_MS);
  setInterval(sync, SYNC_EVERY_MS);
}

async function runSync(): Promise<MailboxSyncResult> {
  const identity = IdentityStore.identity();
  if (!identity) return NOTHING;
  let server: readonly HostedMailbox[];
  try {
    server = await fetchServerMailboxes();
  } catch (error) {
    const { statusCode } = error as APIError;
    console.warn('[kestova-mailboxes] The mailboxes could not be listed', error);
    const signedOut = statusCode === 401 || statusCode === 409;
    if (signedOut) LostSessionStore.noteAnswer(identity.token, true);
    return { ...NOTHING, signedOut };
  }
  LostSessionStore.noteAnswer(identity.token, false);
  followService(AccountStore.accounts());
  const accounts = AccountStore.accounts();
  keepLinksOf(accounts.map(({ id }) => id));
  const local = accounts.map(account => ({
    id: account.id,
    emailAddress: account.emailAddress,
    kestovaHosted: isKestovaHosted(account),
  }));
  // Should the person get it once more, it is a new one.
  keepRemoved(removedMailboxes().filter(id => server.some(({ accountId }) => accountId === id)));
  const plan = planSync(local, links(), server, removedMailboxes());
  for (const { localId, serverId } of plan.link) markLinked(localId, serverId);
  const result = { ...(await addAll(plan.add)), removed: removeAll(plan.remove), signedOut: false };
  announce(result);
  return result;
}

async function addAll(mailboxes: readonly HostedMailbox[]) {
  const added: string[] = [];
  const failed: string[] = [];
  for (const mailbox of mailboxes) {
    const { emailAddress } = mailbox;
    try {
      await addKestovaMailbox(mailbox);
      added.push(emailAddress);
    } catch (error) {
      console.warn(`[kestova-mailboxes] ${emailAddress} could not be added`, error);
      failed.push(emailAddress);
    }
  }
  return { added, failed };
}

function removeAll(localIds: readonly string[]): readonly string[] {
  const accounts = AccountStore.accounts().filter(({ id }) => localIds.includes(id));
  // Before the accounts go: it was not the person who has removed them, and they may get them back.
  keepLinksOf(Object.keys(links()).filter(id => !localIds.includes(id)));
  for (const { id } of accounts) Actions.removeAccount(id);
  return accounts.map(({ emailAddress }) => emailAddress);
}

function announce({ added, removed }: MailboxSyncResult): void {
  if (added.length > 0) {
    void NativeNotifications.displayNotification({
      title: localized('Mailbox added'),
      body: localized('%@ is now in Quenby.', added.join(', ')),
    });
  }
  if (removed.length > 0) {
    void NativeNotifications.displayNotification({
      title: localized('Mailbox removed'),
      body: localized('Your access to %@ was removed.', removed.join(', ')),
    });
  }
}

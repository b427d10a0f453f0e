import { prepareToLeave, reloadPage } from '../src/environment/browser/page-leaving';
import { Actions } from '../src/flux/actions';
import { AccountStore } from '../src/flux/stores/account-store';
import { DatabaseStore } from '../src/flux/stores/database-store';
import {
  changeAccountStreams,
  MAILBOX_GONE,
  type AccountStream,
} from '../src/services/replica/account-streams';
import { connectWaitingStreams } from '../src/services/replica/mail-stream';
import { seedAccounts } from './accounts';
import { fetchAccounts, type MailAccount } from './mailboxes';

const POLL_INTERVAL_MS = 5 * 60 * 1000;

let checking: Promise<void> | undefined;

/**
 * Mailboxes are added and removed elsewhere: on the service's own pages, in another browser, on the desktop.
 * Whoever comes back to this page finds them as they are now.
 */
export function followMailboxes(streams: AccountStream[]): void {
  const check = () => {
    checking ??= followService(streams)
      .catch(error => console.warn('[quenby] mailboxes could not be compared:', error))
      .finally(() => (checking = undefined));
  };
  setInterval(check, POLL_INTERVAL_MS);
  const comeBack = () => {
    check();
    // After an outage of the service, mail would otherwise wait for minutes while somebody looks.
    connectWaitingStreams();
  };
  addEventListener('online', check);
  addEventListener(MAILBOX_GONE, check);
  addEventListener('focus', comeBack);
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) comeBack();
  });
}

async function followService(streams: AccountStream[]): Promise<void> {
  const found = await fetchAccounts();
  const known = AccountStore.accountIds();
  const ids = found.map(({ accountId }) => accountId);
  const hasLost = known.some(id => !ids.includes(id));
  if (!hasLost && ids.every(id => known.includes(id))) return;
  // The beginning of the page knows what to do without any.
  if (ids.length === 0) return void prepareToLeave().then(reloadPage);
  await change(streams, found, hasLost);
}

async function change(
  streams: AccountStream[],
  found: readonly MailAccount[],
  hasLost: boolean,
): Promise<void> {
  seedAccounts(found);
  if (hasLost) Actions.focusDefaultMailboxPerspectiveForAccounts(AccountStore.accounts());
  const ids = found.map(({ accountId }) => accountId);
  await changeAccountStreams(DatabaseStore._webDb!, streams, ids);
}

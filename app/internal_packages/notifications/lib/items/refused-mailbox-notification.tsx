import { Notification, useStores } from 'quenby-component-kit';
import { AccountStore, OnlineStatusStore, localized } from 'quenby-exports';
import { openMailboxPage } from '../open-mailbox-page';

/**
 * The hosted service has a password that the mail server no longer takes. Trying again would not help, so this
 * stands before the notice of lost connections.
 */
export function RefusedMailboxNotification() {
  const account = useStores([OnlineStatusStore, AccountStore], () => {
    const id = OnlineStatusStore.refusedAccountId();
    return id === undefined ? undefined : AccountStore.accountForId(id);
  });
  if (!account) return null;
  return (
    <Notification
      priority="6"
      isError
      icon="wendmoor-error.png"
      title={localized('Cannot authenticate with %@', account.emailAddress)}
      actions={[{ label: localized('Reconnect'), fn: () => openMailboxPage(account) }]}
    />
  );
}
RefusedMailboxNotification.displayName = 'RefusedMailboxNotification';

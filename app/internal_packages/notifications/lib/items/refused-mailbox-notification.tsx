import { Notification, useStores } from 'quenby-component-kit';
import { AccountStore, OnlineStatusStore, localized } from 'quenby-exports';
import { openMailboxPage } from '../open-mailbox-page';

/** The hosted service has a password that the mail server no longer takes. Most people have to mend that first. */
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
      actions={[
        // Somebody may have entered the new password elsewhere. By itself the engine looks after minutes only.
        { label: localized('Check Again'), fn: () => AppEnv.drovanBridge.sendSyncMailNow() },
        { label: localized('Reconnect'), fn: () => openMailboxPage(account) },
      ]}
    />
  );
}
RefusedMailboxNotification.displayName = 'RefusedMailboxNotification';

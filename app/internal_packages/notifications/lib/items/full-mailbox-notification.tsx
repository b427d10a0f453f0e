import { Notification, useStores } from 'quenby-component-kit';
import { AccountStore, OnlineStatusStore, localized } from 'quenby-exports';

/** Tells why other mail programs lack drafts and sent mail, which lie safe with the sync engine meanwhile. */
export function FullMailboxNotification() {
  const account = useStores([OnlineStatusStore, AccountStore], () => {
    const id = OnlineStatusStore.fullMailboxId();
    return id === undefined ? undefined : AccountStore.accountForId(id);
  });
  if (!account) return null;
  return (
    <Notification
      priority="3"
      isDismissable
      icon="wendmoor-error.png"
      title={localized('The mailbox is full. Empty the trash to make room.')}
      subtitle={account.emailAddress}
    />
  );
}
FullMailboxNotification.displayName = 'FullMailboxNotification';

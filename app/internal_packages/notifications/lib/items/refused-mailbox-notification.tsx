import { Notification, useStores } from 'quenby-component-kit';
import {
  AccountStore,
  KestovaMailboxes,
  OnlineStatusStore,
  Platform,
  localized,
  portalMailboxURL,
} from 'quenby-exports';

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
  // A desktop can know it by another id.
  const mailboxId = KestovaMailboxes.links()[account.id] ?? account.id;
  const reconnect = () => void Platform.shellBridge.openExternal(portalMailboxURL(mailboxId));
  return (
    <Notification
      priority="6"
      isError
      icon="wendmoor-error.png"
      title={localized('Cannot authenticate with %@', account.emailAddress)}
      actions={[{ label: localized('Reconnect'), fn: reconnect }]}
    />
  );
}
RefusedMailboxNotification.displayName = 'RefusedMailboxNotification';

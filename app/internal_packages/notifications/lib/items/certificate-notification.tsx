import { Notification, useStores } from 'quenby-component-kit';
import {
  AccountStore,
  KestovaMailboxes,
  OnlineStatusStore,
  Platform,
  localized,
  portalMailboxURL,
  type Account,
} from 'quenby-exports';

/**
 * A mail server has got another certificate, or its own has expired. Trying again would not help, so this stands
 * before the notice of lost connections.
 */
export function CertificateNotification() {
  const account = useStores([OnlineStatusStore, AccountStore], () => {
    const id = OnlineStatusStore.unprovenAccountId();
    return id === undefined ? undefined : AccountStore.accountForId(id);
  });
  if (!account) return null;
  return (
    <Notification
      priority="6"
      isError
      icon="wendmoor-error.png"
      title={localized('Certificate Error')}
      subtitle={localized(
        'The mail server of %@ shows a certificate that is not trusted.',
        account.emailAddress,
      )}
      actions={[{ label: localized('Manage'), fn: () => decide(account) }]}
    />
  );
}
CertificateNotification.displayName = 'CertificateNotification';

/** Opens the place where somebody can look at the certificate, or say that none is needed. */
function decide(account: Account): void {
  if (Platform.isBrowser() || KestovaMailboxes.isKestovaHosted(account)) {
    const mailboxId = KestovaMailboxes.links()[account.id] ?? account.id;
    void Platform.shellBridge.openExternal(portalMailboxURL(mailboxId));
    return;
  }
  const existingAccountJSON = account.toJSON();
  Platform.ipcBridge.send('command', 'application:add-account', { existingAccountJSON });
}

import { Notification, useStores } from 'quenby-component-kit';
import {
  AccountStore,
  KestovaMailboxes,
  OnlineStatusStore,
  Platform,
  localized,
  type Account,
} from 'quenby-exports';
import { openMailboxPage } from '../open-mailbox-page';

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
      actions={[wayOut(account)]}
    />
  );
}
CertificateNotification.displayName = 'CertificateNotification';

function wayOut(account: Account) {
  if (!Platform.isBrowser() && !KestovaMailboxes.isKestovaHosted(account)) {
    // It may be the network of a hotel that answers. The account's own settings could only allow everything.
    return { label: localized('Try now'), fn: () => AppEnv.drovanBridge.sendSyncMailNow() };
  }
  // The hosted service shows the certificate there, and can trust that one alone.
  return { label: localized('Manage'), fn: () => openMailboxPage(account) };
}

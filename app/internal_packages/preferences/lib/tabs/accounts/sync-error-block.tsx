import { pressable } from 'quenby-component-kit';
import { Account, localized } from 'quenby-exports';
import { showErrorDetails } from './error-details';
import { reconnect } from './reconnect';

interface SyncErrorBlockProps {
  readonly account: Account;
}

/** Why the account's mail no longer comes, and what can be done about it. */
export function SyncErrorBlock({ account }: SyncErrorBlockProps) {
  const message = messageFor(account);
  if (!message) return null;
  return (
    <div className="sync-error" role="alert">
      <div>{message}</div>
      <div className="actions">
        <a {...pressable(() => reconnect(account))}>{localized('Reconnect')}</a>
        <a {...pressable(() => void showErrorDetails(account))}>{localized('Error Details...')}</a>
      </div>
    </div>
  );
}

function messageFor({ syncState, emailAddress }: Account): string | null {
  switch (syncState) {
    case Account.SYNC_STATE_AUTH_FAILED:
      return localized(
        'Quenby can no longer authenticate with %@. The password or authentication may have changed.',
        emailAddress,
      );
    case Account.SYNC_STATE_ERROR:
      return localized(
        'Quenby encountered errors syncing this account and has stopped trying. The details are kept on this computer only.',
      );
    default:
      return null;
  }
}

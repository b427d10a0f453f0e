import { AccountStore } from '../flux/stores/account-store';
import { localized } from '../intl';
import { isBrowser } from '../platform/current-platform';
import { isKestovaHosted } from '../services/hosted-mailboxes/is-kestova-hosted';
import { useStores } from './use-stores';

/** Why a window for calendars, tasks or contacts can be empty on a desktop that has signed in. */
export function MailOnlyNote() {
  const hasHosted = useStores([AccountStore], () => AccountStore.accounts().some(isKestovaHosted));
  if (!hasHosted || isBrowser()) return null;
  return (
    <p>
      {localized(
        'Mailboxes from Kestova bring only their mail to this computer. Their calendars, tasks and contacts are in the browser.',
      )}
    </p>
  );
}
MailOnlyNote.displayName = 'MailOnlyNote';

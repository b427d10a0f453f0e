import { Notification, useStores } from 'quenby-component-kit';
import { Account, AccountStore, Actions, Platform, localized, withDots } from 'quenby-exports';
import { useEffect, useRef, useState } from 'react';

/** For this long a press on the button counts as an attempt. */
const CHECKING_MS = 10_000;

const accountsInTrouble = () =>
  AccountStore.accounts().filter(account => account.hasSyncStateError());

/** Tells of accounts whose mail no longer comes, and what can be done about it. */
export function AccountErrorNotification() {
  // The records stay the same when their state changes: only what is shown can be compared.
  const troubled = useStores([AccountStore], () =>
    accountsInTrouble().map(({ emailAddress, syncState }) => ({ emailAddress, syncState })),
  );
  const { isChecking, checkAgain } = useCheckAgain();
  const [first, second] = troubled;
  if (!first) return null;

  // Before all others: until the person mends it, no mail comes.
  const banner = { priority: '7', isError: true, icon: 'wendmoor-error.png' };
  const again = {
    label: isChecking ? withDots(localized('Checking')) : localized('Check Again'),
    fn: checkAgain,
  };
  if (second) {
    return (
      <Notification
        {...banner}
        title={localized('Several of your accounts are having issues')}
        actions={[again, { label: localized('Manage'), fn: manageAccounts }]}
      />
    );
  }
  if (first.syncState === Account.SYNC_STATE_AUTH_FAILED) {
    return (
      <Notification
        {...banner}
        title={localized('Cannot authenticate with %@', first.emailAddress)}
        actions={[again, { label: localized('Reconnect'), fn: reconnect }]}
      />
    );
  }
  return (
    <Notification
      {...banner}
      title={localized('Encountered an error while syncing %@', first.emailAddress)}
      actions={[
        { label: isChecking ? localized('Retrying...') : localized('Try Again'), fn: checkAgain },
      ]}
    />
  );
}
AccountErrorNotification.displayName = 'AccountErrorNotification';

/** Starts the engines anew. The button says so for a while, and can be pressed again meanwhile. */
function useCheckAgain() {
  const [isChecking, setChecking] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const checkAgain = () => {
    setChecking(true);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setChecking(false), CHECKING_MS);
    for (const account of accountsInTrouble()) {
      void AppEnv.drovanBridge.forceRelaunchClient(account);
    }
  };
  return { isChecking, checkAgain };
}

function manageAccounts() {
  Actions.switchPreferencesTab('Accounts');
  Actions.openPreferences();
}

function reconnect() {
  const [account] = accountsInTrouble();
  if (!account) return;
  // Without its secrets, which the setup window reads itself: window properties may end up in a log.
  const existingAccountJSON = account.toJSON();
  Platform.ipcBridge.send('command', 'application:add-account', { existingAccountJSON });
}

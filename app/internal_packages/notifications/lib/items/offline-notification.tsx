import { Notification, useStores } from 'quenby-component-kit';
import {
  AccountStore,
  OnlineStatusStore,
  Platform,
  Utils,
  localized,
  portalEmailURL,
} from 'quenby-exports';
import { useEffect } from 'react';

const ICON = 'wendmoor-offline.png';

/** Tells why no new mail comes while the sync engines are at work: no network, no room for it, or a server that has had enough. */
export function OfflineNotification() {
  const { offline, isTurnedAway, hasRoom } = useStores([OnlineStatusStore, AccountStore], () => ({
    offline: OnlineStatusStore.offlineAccountIds(),
    isTurnedAway: OnlineStatusStore.isTurnedAway(),
    hasRoom: OnlineStatusStore.hasRoomOnDisk(),
  }));
  useEffect(() => {
    // Without a connection, a browser could not fetch it any more.
    if (Platform.isBrowser()) new Image().src = Utils.imageNamed(ICON)!;
  }, []);
  const banner = { className: 'offline', priority: '5' };
  if (!hasRoom) {
    return (
      <Notification
        {...banner}
        icon="wendmoor-error.png"
        title={localized('New mail cannot be stored: your disk is full.')}
        subtitle={localized('Make some room, and Quenby goes on by itself.')}
      />
    );
  }
  // To try now would only be one more question.
  if (isTurnedAway) {
    return (
      <Notification
        {...banner}
        icon="wendmoor-error.png"
        title={localized('Gmail bandwidth exceeded. Please try again later.')}
      />
    );
  }
  if (offline.length === 0) return null;
  const working = AccountStore.accounts().filter(account => !account.hasSyncStateError());
  const away = working.filter(({ id }) => offline.includes(id));
  // Then it is the computer. A single server comes back by itself, and what only the person can mend stands before it.
  const isEverythingAway = away.length === working.length;
  return (
    <Notification
      {...banner}
      priority={isEverythingAway ? banner.priority : '2'}
      icon={ICON}
      title={localized('One or more accounts are having connection issues.')}
      subtitle={
        isEverythingAway
          ? localized('Retrying...')
          : away.map(({ emailAddress }) => emailAddress).join(', ')
      }
      actions={[
        { label: localized('Try now'), fn: () => AppEnv.drovanBridge.sendSyncMailNow() },
        // The hosted service says there what its engines have met, and takes a new password.
        ...(Platform.isBrowser() && navigator.onLine
          ? [{ label: localized('Manage'), fn: () => void window.open(portalEmailURL(), '_blank') }]
          : []),
      ]}
    />
  );
}
OfflineNotification.displayName = 'OfflineNotification';

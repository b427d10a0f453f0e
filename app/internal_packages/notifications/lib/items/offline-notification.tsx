import { Notification, useStores } from 'quenby-component-kit';
import { OnlineStatusStore, localized } from 'quenby-exports';

/** Tells why no new mail comes while the sync engines are at work: no network, or no room for it. */
export function OfflineNotification() {
  const { isOnline, hasRoom } = useStores([OnlineStatusStore], () => ({
    isOnline: OnlineStatusStore.isOnline(),
    hasRoom: OnlineStatusStore.hasRoomOnDisk(),
  }));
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
  if (isOnline) return null;
  return (
    <Notification
      {...banner}
      icon="wendmoor-offline.png"
      title={localized('One or more accounts are having connection issues.')}
      subtitle={localized('Retrying...')}
      actions={[{ label: localized('Try now'), fn: () => AppEnv.drovanBridge.sendSyncMailNow() }]}
    />
  );
}
OfflineNotification.displayName = 'OfflineNotification';

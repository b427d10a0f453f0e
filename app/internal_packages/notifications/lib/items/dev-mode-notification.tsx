/*
 * Shows a banner without buttons in dev mode. With priority 0, it gives way to those with a higher
 * number.
 */
import { Notification } from 'quenby-component-kit';
import { localized } from 'quenby-exports';

export function DevModeNotification() {
  if (!AppEnv.inDevMode()) return null;
  return (
    <Notification
      priority="0"
      title={localized('Quenby is running in dev mode and may be slower!')}
    />
  );
}
DevModeNotification.displayName = 'DevModeNotification';

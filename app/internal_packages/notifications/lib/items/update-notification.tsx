/*
 * Offers a newer release among the sidebar's notices. The update is read from the app bridge when
 * the notice mounts and again at each announcement, and without one nothing is drawn. A release
 * whose notes say "manual-download" gets another button label and, if a download site is set, a
 * subtitle that opens it.
 */
import { Notification } from 'quenby-component-kit';
import { DOWNLOAD_SITE, Platform, localized } from 'quenby-exports';
import { useEffect, useState } from 'react';

export function UpdateNotification() {
  // The release may have been announced before this mounted, so the state starts from what the
  // bridge already knows.
  const [update, setUpdate] = useState(() => Platform.appBridge.getAvailableUpdate());
  useEffect(() => {
    const subscription = AppEnv.onUpdateAvailable(() =>
      setUpdate(Platform.appBridge.getAvailableUpdate()),
    );
    return () => subscription.dispose();
  }, []);
  if (!update) return null;

  const version = (update.releaseVersion ?? '').replace('Quenby', '').trim();
  const isManual = update.releaseNotes === 'manual-download';
  const install = () => Platform.ipcBridge.send('command', 'application:install-update');
  return (
    <Notification
      priority="4"
      icon="wendmoor-upgrade.png"
      title={localized('An update to Quenby is available %@', version && `(${version})`)}
      {...(isManual &&
        DOWNLOAD_SITE && {
          subtitle: localized('Get it from %@', new URL(DOWNLOAD_SITE).host),
          subtitleAction: () => void Platform.shellBridge.openExternal(DOWNLOAD_SITE!),
        })}
      displayName="UpdateNotification"
      isDismissable
      actions={[
        {
          label: isManual ? localized('Download Now') : localized('Restart to Update'),
          fn: install,
        },
      ]}
    />
  );
}
UpdateNotification.displayName = 'UpdateNotification';

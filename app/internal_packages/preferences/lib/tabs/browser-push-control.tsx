/*
 * Offers to turn on notifications of new mail where the browser can show them and the caller
 * allows it. BrowserPushControl checks this first, and PushPermission then goes by the browser's
 * permission: it says that they are on, says that they are blocked, or shows a button to ask.
 */
import { Platform, localized } from 'quenby-exports';
import { useState } from 'react';

interface BrowserPushControlProps {
  readonly enabled: boolean;
}

/** What the browser client puts on its page for this. */
type PageWithPush = { readonly __quenby?: { readonly enablePush?: () => Promise<unknown> } };

/** In a browser: whether it tells of new mail while no page of ours is open. */
export function BrowserPushControl({ enabled }: BrowserPushControlProps) {
  const isSupported =
    Platform.isBrowser() && 'Notification' in window && 'serviceWorker' in navigator;
  return isSupported && enabled ? <PushPermission /> : null;
}
BrowserPushControl.displayName = 'BrowserPushControl';

/**
 * A component of its own because its first hook reads Notification, which would throw in a browser
 * that lacks it.
 */
function PushPermission() {
  const [permission, setPermission] = useState(Notification.permission);
  const [isAsking, setAsking] = useState(false);
  const ask = async () => {
    setAsking(true);
    try {
      await (window as PageWithPush).__quenby?.enablePush?.();
    } catch (error) {
      console.warn('[preferences] New mail notifications could not be enabled', error);
    }
    setAsking(false);
    // The answer is read from the browser, as the result of enablePush is not used. A dismissed
    // question leaves 'default', and the button stays.
    setPermission(Notification.permission);
  };
  if (permission === 'granted') {
    return <div>{localized('New mail notifications are on for this browser.')}</div>;
  }
  if (permission === 'denied') {
    return (
      <div>
        {localized(
          'Notifications are blocked for this site. Allow them in your browser’s site settings.',
        )}
      </div>
    );
  }
  return (
    <button className="btn btn-small" disabled={isAsking} onClick={ask}>
      {localized('Enable new mail notifications')}
    </button>
  );
}

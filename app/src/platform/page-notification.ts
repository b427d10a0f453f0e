import type { NotificationHandle, OnActivate } from './notifications';

interface PageNotification {
  readonly title?: string;
  readonly subtitle?: string;
  readonly body?: string;
  /** Takes the place of one with the same tag. */
  readonly tag?: string;
  readonly onActivate: OnActivate;
}

/** Null while the person sees the page, and when the browser shows none. */
export async function displayBrowserNotification({
  title = '',
  subtitle,
  body,
  tag,
  onActivate,
}: PageNotification): Promise<NotificationHandle | null> {
  if (!('Notification' in window) || document.visibilityState === 'visible') return null;
  if (Notification.permission === 'default') {
    await Notification.requestPermission().catch(() => {});
  }
  if (Notification.permission !== 'granted') return null;
  const id = crypto.randomUUID();
  try {
    const notification = new Notification(title, {
      body: [subtitle, body].filter(Boolean).join('\n'),
      tag: tag ?? id,
      icon: '/images/quenby.png',
    });
    notification.onclick = () => {
      window.focus();
      notification.close();
      onActivate({ response: null, activationType: 'clicked' });
    };
    return { id, close: () => notification.close() };
  } catch (error) {
    console.warn('[quenby] could not display a notification:', error);
    return null;
  }
}

import type { NotificationHandle, OnActivate } from './notifications';

interface PageNotification {
  readonly title?: string;
  readonly subtitle?: string;
  readonly body?: string;
  /** Takes the place of one with the same tag. */
  readonly tag?: string;
  readonly threadId?: string;
  readonly onActivate: OnActivate;
}

type Texts = NotificationOptions & { readonly title: string; readonly tag: string };

/** Null while the person sees the page, and when the browser shows none. */
export async function displayBrowserNotification({
  title = '',
  subtitle,
  body,
  tag,
  threadId,
  onActivate,
}: PageNotification): Promise<NotificationHandle | null> {
  if (!('Notification' in window) || document.visibilityState === 'visible') return null;
  if (Notification.permission === 'default') {
    await Notification.requestPermission().catch(() => {});
  }
  if (Notification.permission !== 'granted') return null;
  const id = crypto.randomUUID();
  const texts = {
    title,
    body: [subtitle, body].filter(Boolean).join('\n'),
    tag: tag ?? id,
    icon: '/images/quenby.png',
    data: { threadId },
  };
  const activate = () => onActivate({ response: null, activationType: 'clicked' });
  try {
    const worker = await navigator.serviceWorker?.getRegistration();
    const close = worker?.active
      ? await showByWorker(worker, texts, activate)
      : showByPage(texts, activate);
    return { id, close };
  } catch (error) {
    console.warn('[quenby] could not display a notification:', error);
    return null;
  }
}

const callbacks = new Map<string, () => void>();

/**
 * The worker announces the same mail when the service tells it of that. Only between its own notifications
 * do browsers see that they have the same tag; and telephones show no others.
 */
async function showByWorker(
  worker: ServiceWorkerRegistration,
  { title, ...options }: Texts,
  activate: () => void,
): Promise<() => void> {
  const { tag } = options;
  navigator.serviceWorker.addEventListener('message', hearWorker);
  callbacks.set(tag, activate);
  await worker.showNotification(title, options);
  return async () => {
    callbacks.delete(tag);
    for (const shown of await worker.getNotifications({ tag })) shown.close();
  };
}

/** By then it has closed the notification, and brings the page to the front. */
function hearWorker({ data }: MessageEvent) {
  callbacks.get(data?.tag)?.();
  callbacks.delete(data?.tag);
}

function showByPage({ title, ...options }: Texts, activate: () => void): () => void {
  const notification = new Notification(title, options);
  notification.onclick = () => {
    window.focus();
    notification.close();
    activate();
  };
  return () => notification.close();
}

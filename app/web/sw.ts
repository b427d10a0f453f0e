/** Runs also when no page of the client is open, to announce new mail. */

/** What the hosted service sends. */
interface NewMail {
  readonly title?: string;
  readonly body?: string;
  readonly tag?: string;
  readonly threadId?: string;
  readonly accountId?: string;
  /** In seconds since 1970. */
  readonly sentAt?: number;
  /** Whether the browser wants a notification for each message, or else ends the subscription. */
  readonly mustShow?: boolean;
}

/** Nobody wants to be told in the evening what came in the morning. */
const PUSH_MAX_AGE_SECONDS = 1800;

interface ClientPage {
  readonly visibilityState: DocumentVisibilityState;
  postMessage(message: object): void;
  focus(): Promise<unknown>;
}

interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
  readonly data: { json(): NewMail | null; text(): string } | null;
  readonly notification: Notification;
}

/** What pages have no types for. */
interface ServiceWorkerScope {
  readonly registration: ServiceWorkerRegistration;
  readonly clients: {
    claim(): Promise<void>;
    matchAll(wanted: object): Promise<readonly ClientPage[]>;
    openWindow(address: string): Promise<unknown>;
  };
  skipWaiting(): Promise<void>;
  addEventListener(name: string, listener: (event: WorkerEvent) => void): void;
}

const worker = globalThis as unknown as ServiceWorkerScope;

worker.addEventListener('install', () => void worker.skipWaiting());
worker.addEventListener('activate', event => event.waitUntil(worker.clients.claim()));
worker.addEventListener('push', event => event.waitUntil(announce(readMail(event.data))));
worker.addEventListener('notificationclick', event => {
  event.notification.close();
  event.waitUntil(open(event.notification));
});

function readMail(data: WorkerEvent['data']): NewMail {
  try {
    return data?.json() ?? {};
  } catch {
    return { title: 'Quenby', body: data!.text() };
  }
}

async function announce(mail: NewMail): Promise<void> {
  const { title, body = '', threadId = null, accountId = null } = mail;
  if (!mail.mustShow && (isOld(mail) || (await isPageInSight()))) return;
  const tag = mail.tag ?? threadId;
  await worker.registration.showNotification(title || 'New mail', {
    body,
    icon: '/app-icons/256.png',
    badge: '/app-icons/128.png',
    data: { threadId, accountId },
    ...(tag && { tag }),
  });
}

const isOld = ({ sentAt }: NewMail) =>
  Boolean(sentAt && Date.now() / 1000 - sentAt > PUSH_MAX_AGE_SECONDS);

/** An open page shows the mail itself. */
async function isPageInSight(): Promise<boolean> {
  const pages = await clientPages().catch(() => []);
  return pages.some(({ visibilityState }) => visibilityState === 'visible');
}

async function open({ tag, data }: Notification): Promise<void> {
  const threadId: string | undefined = data?.threadId;
  const [page] = await clientPages();
  if (!page) {
    await worker.clients.openWindow(threadId ? `/?thread=${encodeURIComponent(threadId)}` : '/');
    return;
  }
  // Pages know their own notifications by the tag.
  page.postMessage({ type: 'open-thread', threadId, tag });
  await page.focus();
}

const clientPages = () => worker.clients.matchAll({ type: 'window', includeUncontrolled: true });

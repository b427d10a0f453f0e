/** What the page's address, or a notification, asks the client to show. */
import { Actions } from '../src/flux/actions';
import { Thread } from '../src/flux/models/thread';
import { DatabaseStore } from '../src/flux/stores/database-store';
import { FocusedPerspectiveStore } from '../src/flux/stores/focused-perspective-store';
import { hub } from '../src/global/hub';
import { deliverBrowserIpc } from '../src/platform/ipc';

const ATTEMPTS = 10;
const PAUSE_MS = 1000;

/** Opens the draft that a mail link elsewhere wants, once. */
export function followComposeRequest(): void {
  const query = new URLSearchParams(location.search);
  const link = query.get('mailto') || query.get('to');
  if (query.has('mailto') || query.has('to')) history.replaceState(null, '', location.pathname);
  if (link) {
    // It listens for links from its first moment.
    void hub().DraftStore;
    deliverBrowserIpc('mailto', /^mailto:/i.test(link) ? link : `mailto:${link}`);
  }
  navigator.registerProtocolHandler?.('mailto', `${location.origin}/?mailto=%s`);
}

/** Those of the address, and of notifications that were clicked. */
export function followThreadRequests(): void {
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (data?.type === 'open-thread' && data.threadId) void openThread(data.threadId);
  });
  const address = new URL(location.href);
  const threadId = address.searchParams.get('thread');
  if (threadId === null) return;
  address.searchParams.delete('thread');
  history.replaceState(null, '', address.pathname + address.search);
  void openThread(threadId);
}

/** The notification can be faster than the mail itself. */
async function openThread(threadId: string): Promise<void> {
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const thread = await DatabaseStore.find<Thread>(Thread, threadId);
    if (thread) {
      FocusedPerspectiveStore.listThread(thread);
      Actions.setFocus({ collection: 'thread', item: thread });
      return;
    }
    await new Promise(resolve => setTimeout(resolve, PAUSE_MS));
  }
}

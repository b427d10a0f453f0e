import type { DesktopHost, HostWindow } from '../../../host/contract';

type Pages = Pick<DesktopHost, 'onPage' | 'onPageSync'>;
type Listener = (window: HostWindow, ...args: any[]) => unknown;

/** One-way messages. The host hears the client's own windows only, and drops all others in silence. */
export function onFromQuenbyWindows(host: Pages, channel: string, listener: Listener) {
  host.onPage(channel, async (window, ...args) => void (await listener(window, ...args)));
}

/** Requests. They fail for everybody but the client's own windows. */
export function handleFromQuenbyWindows(host: Pages, channel: string, handler: Listener) {
  host.onPage(channel, handler);
}

/** Synchronous calls: the page stands still, so the answer must be there at once. */
export function answerQuenbyWindowsNow(host: Pages, channel: string, handler: Listener) {
  host.onPageSync(channel, handler);
}

import type { DesktopHost, HostWindow } from '../../../host/contract';

type Listener = (window: HostWindow, ...args: any[]) => unknown;

/** One-way messages. The host hears the client's own windows only, and drops all others in silence. */
export function onFromQuenbyWindows(host: DesktopHost, channel: string, listener: Listener) {
  host.onPage(channel, async (window, ...args) => void (await listener(window, ...args)));
}

/** Requests. They fail for everybody but the client's own windows. */
export function handleFromQuenbyWindows(host: DesktopHost, channel: string, handler: Listener) {
  host.onPage(channel, handler);
}

/** Synchronous calls: the page stands still, so the answer must be there at once. */
export function answerQuenbyWindowsNow(host: DesktopHost, channel: string, handler: Listener) {
  host.onPageSync(channel, handler);
}

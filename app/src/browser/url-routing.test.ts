/*
 * Sends links through routeUrl with fakes for the window, the dialog and the file permissions, and
 * compares what reaches them. Messages to the window and notification clicks land in one list, so
 * their order is checked as well.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it, vi } from 'vitest';
import type { DesktopHost } from '../../../host/contract';
import { routeUrl } from './url-routing';
import type { WindowManager } from './window-manager';

let done: unknown[][];
const main = {
  sendMessage: (...message: unknown[]) => done.push(message),
  showWhenLoaded: () => done.push(['show']),
  waitForLoad: vi.fn((callback: () => void) => callback()),
};
const messageBox = vi.fn();
const allow = vi.fn();
const host = { dialogs: { messageBox }, files: { allow } } as unknown as DesktopHost;
const route = (url: string, window?: typeof main) =>
  routeUrl(url, {
    host,
    windowManager: { get: () => window } as unknown as WindowManager,
    notificationService: {
      handleWindowsToastXMLProtocolAction: (host, query) => done.push([host, query.get('id')]),
    },
  });

beforeEach(() => {
  done = [];
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

// The host is compared without regard to case, while the link itself is passed on as written.
// "quenby:nowhere" has no host and therefore leads nowhere, as do foreign schemes and text that is
// no address.
it.each([
  ['mailto:ann@example.com', [['mailto', 'mailto:ann@example.com']]],
  ['quenby://open-inbox', [['show']]],
  ['QUENBY://Open-Preferences/', [['show'], ['open-preferences']]],
  ['quenby://plugins?x=1', [['changePluginStateFromUrl', 'quenby://plugins?x=1']]],
  ['quenby://thread?subject=Hi', [['openThreadFromWeb', 'quenby://thread?subject=Hi']]],
  ['quenby://Notification-Click?id=a%20b&threadId=t', [['notification-click', 'a b']]],
  ['quenby:nowhere', []],
  ['https://example.com', []],
  ['no address', []],
])('%s leads to %j', (url, messages) => {
  route(url, main);
  expect(done).toEqual(messages);
});

it('drops links while nobody has an account', () => {
  route('mailto:ann@example.com');
  expect(console.log).toHaveBeenCalledWith(
    'Ignoring URL - main window is not available, user may not be authed.',
  );
});

it('asks before a link takes files along', async () => {
  // Only two of the four survive: "d" is no absolute path, and the last holds line breaks, which
  // could pass for further entries in the question. "%2520" becomes a space in two steps, by way
  // of "%20".
  const offer =
    'mailto:?subject=Offer&attach=file:///tmp/A%2520b.odt&attach=/tmp/x/../C+%26.pdf&attach=d&attach=/tmp/e%0A%0Af';
  messageBox.mockResolvedValueOnce({ response: 0 });
  // Holds the callback back, to show that nobody is asked before the window has loaded.
  let show!: () => void;
  main.waitForLoad.mockImplementationOnce(callback => (show = callback));
  route(offer, main);
  expect(messageBox).not.toHaveBeenCalled();
  show();
  await vi.waitFor(() => expect(messageBox).toHaveBeenCalledOnce());
  expect(messageBox.mock.calls[0]![0].detail).toBe('/tmp/A b.odt\n/tmp/C+&.pdf');
  await Promise.resolve();
  // After a refusal the whole link is dropped, its subject included.
  expect([done, allow.mock.calls]).toEqual([[], []]);

  messageBox.mockResolvedValueOnce({ response: 1 });
  route(offer, main);
  const paths = ['/tmp/A b.odt', '/tmp/C+&.pdf'];
  await vi.waitFor(() => expect(done).toEqual([['mailto', offer, paths]]));
  // Access is granted to just the paths that the person was shown.
  expect(allow.mock.calls.flat()).toEqual(paths);
});

it('finds the file that an office program names, whatever it is called', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quenby-offer-'));
  const path = join(folder, 'Offer 10% off #2.odt');
  writeFileSync(path, '');
  messageBox.mockResolvedValueOnce({ response: 1 });
  // The path goes into the file address unescaped, so "% " and "#" must be taken as parts of the
  // name.
  const offer = `mailto:?attach=${encodeURIComponent(`file://${path}`)}`;
  route(offer, main);
  await vi.waitFor(() => expect(done).toEqual([['mailto', offer, [path]]]));
  rmSync(folder, { recursive: true });
});

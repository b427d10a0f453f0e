import { beforeEach, expect, it, vi } from 'vitest';
import { routeUrl } from './url-routing';
import type { WindowManager } from './window-manager';

let done: unknown[][];
const main = {
  sendMessage: (...message: unknown[]) => done.push(message),
  showWhenLoaded: () => done.push(['show']),
};
const route = (url: string, window?: typeof main) =>
  routeUrl(url, {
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

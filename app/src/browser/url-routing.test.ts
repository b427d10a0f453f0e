import { beforeEach, expect, it, vi } from 'vitest';
import { routeUrl } from './url-routing';
import type { WindowManager } from './window-manager';

let done: unknown[][];
const main = {
  sendMessage: (...message: unknown[]) => done.push(message),
  showWhenLoaded: () => done.push(['show']),
};
const withMainWindow = { get: () => main } as unknown as WindowManager;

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
  ['quenby:nowhere', []],
  ['https://example.com', []],
  ['no address', []],
])('%s leads to %j', (url, messages) => {
  routeUrl(url, withMainWindow);
  expect(done).toEqual(messages);
});

it('drops links while nobody has an account', () => {
  routeUrl('mailto:ann@example.com', { get: () => undefined } as unknown as WindowManager);
  expect(console.log).toHaveBeenCalledWith(
    'Ignoring URL - main window is not available, user may not be authed.',
  );
});

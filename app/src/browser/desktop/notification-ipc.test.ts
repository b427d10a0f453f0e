import { join } from 'node:path';
import { tmpdir } from 'node:os';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { NotificationEvents, NotificationOptions } from '../../../../host/contract';
import type { NotificationRequest } from '../../platform/notifications';
import { NotificationService } from './notification-ipc';

const resourcePath = '/opt/quenby';
const ownIcon = join(resourcePath, 'static/images/quenby.png');

let shown: NotificationOptions[];
let events: NotificationEvents;
let heard: unknown[][];
let service: NotificationService;
let ask: (channel: string, ...args: unknown[]) => Promise<unknown>;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  shown = [];
  heard = [];
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

function startOn(platform: string) {
  vi.stubGlobal('window', { quenbyHost: { boot: { platform } } });
  const handlers = new Map<string, (...args: unknown[]) => unknown>();
  service = new NotificationService({
    resourcePath,
    desktopName: 'of-nobody.desktop',
    host: {
      onPage: (channel, handler) => handlers.set(channel, handler as never),
      onPageSync() {},
      notifications: {
        async show(options, given) {
          shown.push(options);
          events = given;
          return { close: () => heard.push(['taken away']) };
        },
        isInhibited: async () => false,
      },
    },
    sendToAllWindows: (channel, { id }) => heard.push([channel, id]),
    flashFrame: () => heard.push(['flash']),
  });
  service.registerNotificationIPCHandlers();
  ask = async (channel, ...args) => handlers.get(channel)!({}, ...args);
}

const show = (request: Partial<NotificationRequest> = {}) =>
  ask('notification:display', { id: 'a', title: 'Ann', ...request });
const open = (address: string) => {
  const { host, searchParams } = new URL(address);
  service.handleWindowsToastXMLProtocolAction(host, searchParams);
};

const both = { subtitle: 'Lunch', body: 'At noon?' };
const answers = { hasReply: true, actions: [{ type: 'button', text: 'Archive' }] } as const;

it.each([
  ['linux', { ...both, ...answers, urgency: 'low' }, { body: 'Lunch', urgency: 'low' }],
  ['darwin', { ...both, ...answers }, { ...both, ...answers, replyPlaceholder: 'Reply...' }],
  ['darwin', { subtitle: 'Lunch' }, { body: 'Lunch' }],
  ['win32', { ...both, timeoutType: 'never' }, { body: 'Lunch', timeoutType: 'never' }],
  ['win32', { ...both, toastXml: '<toast/>', timeoutType: 'never' }, { toastXml: '<toast/>' }],
] as const)('on %s %j is shown as %j', async (platform, request, expected) => {
  startOn(platform);
  expect(await show(request)).toBe('a');
  const { icon, ...options } = shown[0]!;
  const given = Object.entries(options).filter(([, value]) => value !== undefined);
  expect(Object.fromEntries(given)).toEqual({ title: 'Ann', body: 'Lunch', ...expected });
});

it.each([
  ['linux', undefined, ownIcon],
  ['linux', join(tmpdir(), 'icon.png'), join(tmpdir(), 'icon.png')],
  ['linux', `${resourcePath}/static/../config.json`, undefined],
  ['darwin', undefined, undefined],
  ['darwin', join(tmpdir(), 'icon.png'), undefined],
])('on %s the picture %s is taken for %s', async (platform, icon, taken) => {
  startOn(platform);
  await show({ icon });
  expect(shown[0]!.icon).toBe(taken);
});

it('tells all windows what becomes of a notification, and takes it away when asked', async () => {
  startOn('linux');
  await show();
  await ask('notification:close', 'unknown');
  await ask('notification:close', 'a');
  events.clicked();
  events.closed();
  expect(heard.slice(1)).toEqual([
    ['taken away'],
    ['notification:clicked', 'a'],
    ['notification:closed', 'a'],
  ]);
});

it('hears a click on Windows once, whether it comes as an address or not', async () => {
  startOn('win32');
  await show();
  events.clicked();
  open('quenby://notification-click?id=a&threadId=t');
  vi.advanceTimersByTime(1500);
  expect(heard).toEqual([['flash'], ['notification:clicked', 'a']]);

  heard = [];
  for (let number = 0; number < 10; number++) open(`quenby://notification-other?id=${number}`);
  events.clicked();
  vi.advanceTimersByTime(1499);
  expect(heard).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(heard).toEqual([['notification:clicked', 'a']]);
});

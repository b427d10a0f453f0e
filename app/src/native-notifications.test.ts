/*
 * Runs the notification service against a fake window whose invoke and on stand in for the
 * application, then runs the browser path against fake page objects. Requests that reach the
 * display channel land in requests, while the service's own listeners land in listeners, so a test
 * can play the application's part by calling them. Each test loads its modules afresh after the
 * globals it needs are stubbed.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { NotificationActivation, NotificationRequest } from './platform/notifications';

let requests: NotificationRequest[];
let isQuiet: boolean;
let listeners: Map<string, (news: object) => void>;

beforeEach(() => {
  // The service is created when its module loads and registers its listeners only once. Without a
  // fresh module, a later test would get the old service, and its new listeners map would stay
  // empty.
  vi.resetModules();
  requests = [];
  isQuiet = false;
  listeners = new Map();
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

async function serviceOn(platform: string) {
  const invoke = async (channel: string, request: NotificationRequest) => {
    // The service asks this without a request, so it has to be answered before request.title is
    // read below.
    if (channel === 'notification:do-not-disturb') return isQuiet;
    // A title of 'Broken' makes the display request fail before it is recorded, so requests shows
    // only what was accepted.
    if (request.title === 'Broken') throw new Error('refused');
    if (channel === 'notification:display') requests.push(request);
    return null;
  };
  const on = (channel: string, listener: () => void) => listeners.set(channel, listener);
  vi.stubGlobal('window', { quenbyHost: { boot: { platform }, invoke, on } });
  return (await import('./native-notifications')).NativeNotifications;
}

const actions = [
  { type: 'button', text: 'Mark "read"' },
  { type: 'button', text: 'Archive' },
] as const;
/**
 * The markup characters in the title and the space in the thread id are there to be escaped: the
 * Windows test expects the space as '+' in the query but unchanged in the group.
 */
const mail = { title: 'A & <B>', subtitle: 'Lunch', threadId: 't 1', messageId: 'm' };

it.each([
  ['linux', {}],
  ['darwin', { hasReply: true, replyPlaceholder: 'Reply...', actions }],
])('offers on %s what the system can do', async (platform, offered) => {
  const service = await serviceOn(platform);
  await service.displayNotification({ ...mail, canReply: true, actions });
  // The id is random, so it is set aside before comparing. Linux gets the mail alone, although a
  // reply and actions were asked for.
  const { id, ...request } = requests[0]!;
  expect(JSON.parse(JSON.stringify(request))).toEqual({ ...mail, ...offered });
});

it('describes a notification to Windows in a document', async () => {
  const service = await serviceOn('win32');
  await service.displayNotification(mail);
  // With no actions and no reply to offer, the request goes out without a document.
  expect(requests[0]!.toastXml).toBeUndefined();
  await service.displayNotification({ ...mail, canReply: true, actions });
  const { id, toastXml } = requests[1]!;
  // The '&' between the parameters appears as '&amp;' because the address sits inside an XML
  // attribute.
  const query = `id=${id}&amp;threadId=t+1&amp;messageId=m`;
  // Buttons share the query of the toast and differ by actionIndex, which counts from 0 in the
  // order of actions.
  const button = (index: number, text: string) =>
    `<action content="${text}" arguments="quenby://notification-action?${query}&amp;actionIndex=${index}" activationType="protocol"></action>`;
  expect(toastXml).toBe(
    `<toast launch="quenby://notification-click?${query}" activationType="protocol" group="thread-t 1">` +
      '<visual><binding template="ToastGeneric"><text hint-maxLines="1">A &amp; &lt;B&gt;</text>' +
      '<text>Lunch</text></binding></visual><audio silent="true"></audio>' +
      `<actions>${button(0, 'Mark &quot;read&quot;')}${button(1, 'Archive')}</actions></toast>`,
  );

  await service.displaySummaryNotification({ count: 6, senders: ['Ann', 'Ben'] });
  const summary = requests[2]!;
  // A summary belongs to no single thread or message, so both parameters are present but empty.
  // The View Inbox button carries the same address as a click on the toast itself.
  const launch = `quenby://notification-click?id=${summary.id}&amp;threadId=&amp;messageId=`;
  expect(summary.toastXml).toContain(
    `<toast launch="${launch}" activationType="protocol"><visual>`,
  );
  expect(summary.toastXml).toContain(
    '<text hint-maxLines="1">6 new messages</text><text>Ann and Ben</text>' +
      '<text hint-style="captionSubtle">Click to view your inbox</text>',
  );
  expect(summary.toastXml).toContain(
    `<action content="View Inbox" arguments="${launch}" activationType="protocol"></action>` +
      '<action content="Dismiss" arguments="dismiss" activationType="system"></action>',
  );
});

it.each([
  [[], undefined],
  [['Ann'], 'Ann'],
  [['Ann', 'Ben'], 'Ann and Ben'],
  [['Ann', 'Ben', 'Cem'], 'Ann, Ben, and Cem'],
  [['Ann', 'Ben', 'Cem', 'Dora', 'Eva'], 'Ann, Ben, and 3 others'],
])('sums up mail of %j', async (senders, subtitle) => {
  const service = await serviceOn('linux');
  // The title takes its number from count and not from the senders, so it stays at 5 in every row.
  // In the last row two of five senders are named, which leaves 3 others.
  await service.displaySummaryNotification({ count: 5, senders });
  expect(requests[0]).toMatchObject({
    title: '5 new messages',
    body: 'Click to view your inbox',
    tag: 'unread-summary',
  });
  expect(requests[0]!.subtitle).toBe(subtitle);
});

it('tells once what the person did, and only to whom it concerns', async () => {
  const service = await serviceOn('darwin');
  const heard: NotificationActivation[] = [];
  const onActivate = (activation: NotificationActivation) => heard.push(activation);
  const show = async () => (await service.displayNotification({ onActivate }))!.id;
  const replied = await show();
  // The listeners exist only since the first notification was shown. This id has no callback here,
  // so nothing is heard.
  listeners.get('notification:clicked')!({ id: 'of another window' });
  listeners.get('notification:replied')!({ id: replied, reply: 'Yes' });
  // The reply has already used up the callback, so this click adds nothing.
  listeners.get('notification:clicked')!({ id: replied });
  listeners.get('notification:action')!({ id: await show(), actionIndex: 1 });
  const closed = await show();
  // Closing drops the callback without calling it, and the click after it finds none.
  listeners.get('notification:closed')!({ id: closed });
  listeners.get('notification:clicked')!({ id: closed });
  expect(heard).toEqual([
    { activationType: 'replied', response: 'Yes' },
    { activationType: 'action', response: null, actionIndex: 1 },
  ]);
});

it('shows nothing while the person wants quiet, nor when it is refused', async () => {
  const service = await serviceOn('linux');
  isQuiet = true;
  expect(await service.displayNotification(mail)).toBeNull();
  expect(await service.displaySummaryNotification({ count: 5 })).toBeNull();
  isQuiet = false;
  // The failure is expected to be logged, so console.error is replaced to catch the call and keep
  // it out of the test output.
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await service.displayNotification({ title: 'Broken' })).toBeNull();
  expect(log).toHaveBeenCalledWith('Failed to display notification:', expect.any(Error));
  expect(requests).toEqual([]);
});

it('notifies in a browser only while nobody sees the page', async () => {
  vi.stubGlobal('process', {}); // as in a web page
  const shown: any[] = [];
  class PageNotification {
    static permission = 'default';
    /**
     * Resolves to undefined, so the person's answer can be read only from permission.
     */
    static requestPermission = async () => void (PageNotification.permission = 'granted');
    onclick?: () => void;
    close = vi.fn();
    constructor(
      readonly title: string,
      readonly options: object,
    ) {
      // Keeps each notification, so that the test can call the onclick handler set on it, as a
      // click would.
      shown.push(this);
    }
  }
  const page = { visibilityState: 'visible' };
  const focus = vi.fn();
  vi.stubGlobal('document', page);
  // Without a serviceWorker here, the notification is made by the page's own constructor.
  vi.stubGlobal('navigator', {});
  vi.stubGlobal('Notification', PageNotification);
  vi.stubGlobal('window', { Notification: PageNotification, focus });
  const { displayBrowserNotification } = await import('./platform/page-notification');
  const onActivate = vi.fn();
  const show = () =>
    displayBrowserNotification({ title: 'Ann', subtitle: 'Lunch', body: 'Noon?', onActivate });
  expect(await show()).toBeNull();
  // Permission is still 'default', which shows that a visible page does not even ask for it.
  expect(PageNotification.permission).toBe('default');
  page.visibilityState = 'hidden';
  expect(await show()).not.toBeNull();
  expect(shown[0]).toMatchObject({ title: 'Ann', options: { body: 'Lunch\nNoon?' } });
  shown[0].onclick();
  expect(focus).toHaveBeenCalled();
  expect(shown[0].close).toHaveBeenCalled();
  expect(onActivate).toHaveBeenCalledWith({ response: null, activationType: 'clicked' });
});

it('has the service worker of a browser notify, which also hears of the mail', async () => {
  vi.stubGlobal('process', {}); // as in a web page
  const close = vi.fn();
  const worker = {
    active: {},
    showNotification: vi.fn(async () => {}),
    // Gives the same single notification whatever is asked for, so close counts how often one was
    // closed through the worker.
    getNotifications: async () => [{ close }],
  };
  // A real EventTarget lets the test dispatch message events to whatever listens on the service
  // worker container.
  const serviceWorker = Object.assign(new EventTarget(), { getRegistration: async () => worker });
  vi.stubGlobal('navigator', { serviceWorker });
  vi.stubGlobal('document', { visibilityState: 'hidden' });
  vi.stubGlobal('Notification', { permission: 'granted' });
  vi.stubGlobal('window', { Notification });
  const { displayBrowserNotification } = await import('./platform/page-notification');
  const onActivate = vi.fn();
  const show = (tag: string) => displayBrowserNotification({ title: 'Ann', tag, onActivate });
  await show('thread-1');
  (await show('thread-2'))!.close();
  expect(worker.showNotification).toHaveBeenCalledWith(
    'Ann',
    expect.objectContaining({ tag: 'thread-1' }),
  );
  // Only the message for thread-1 should be heard: thread-2 was closed through its handle, and the
  // last message names no tag.
  for (const tag of ['thread-1', 'thread-2', undefined]) {
    serviceWorker.dispatchEvent(new MessageEvent('message', { data: { tag } }));
  }
  expect(onActivate).toHaveBeenCalledOnce();
  // The handle's close() returns before the worker's notification is closed, so the check is
  // repeated until that has happened.
  await vi.waitFor(() => expect(close).toHaveBeenCalledOnce());
});

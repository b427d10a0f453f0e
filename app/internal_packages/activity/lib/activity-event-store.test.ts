import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { mailChangesIn, type MailChanges } from '../../../../testing/mail-changes';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';
import { stubDocument } from '../../../../testing/stub-document';

type Hub = typeof import('quenby-exports');

const notify = vi.hoisted(() => vi.fn(async () => null));
vi.mock('quenby-store', () => import('../../../src/global/quenby-store'));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/flux/stores/account-store')),
  ...(await import('../../../src/flux/stores/database-store')),
  ...(await import('../../../src/flux/stores/focused-perspective-store')),
  ...(await import('../../../src/flux/actions')),
  ...(await import('../../../src/flux/announcement')),
  ...(await import('../../../src/flux/models/contact')),
  ...(await import('../../../src/flux/models/message')),
  ...(await import('../../../src/flux/models/thread')),
  ...(await import('../../../src/intl')),
  Tracking: await import('../../../src/services/tracking'),
  NativeNotifications: { displayNotification: notify },
}));

let page: PageInProcess;
let mail: MailChanges;
let hub: Hub;
let markViewed: () => void;
let store: (typeof import('./activity-event-store'))['ActivityEventStore'];

beforeAll(async () => {
  const accounts = [{ id: 'ann', emailAddress: 'ann@example.org', __cls: 'Account' }];
  page = await PageInProcess.open({ settings: { accounts } });
  stubDocument();
  const { CommandRegistry } = await import('../../../src/registries/command-registry');
  const commands = new CommandRegistry();
  Object.assign(AppEnv, { commands, savedState: {}, saveWindowState: () => {} });
  hub = await import('quenby-exports');
  const { installHub } = await import('../../../src/global/hub');
  installHub(hub);
  mail = await mailChangesIn(page);
  ({ markViewed } = await import('./mark-viewed'));
  ({ ActivityEventStore: store } = await import('./activity-event-store'));
});
afterAll(async () => {
  mail.close();
  await page.close();
  await removePagePrograms();
});

const now = Math.floor(Date.now() / 1000);
const open = (secondsAgo: number, recipient?: string) => ({
  recipient,
  timestamp: now - secondsAgo,
});

function sent(id: string, to: readonly string[], plugins: Record<string, object>) {
  const message = new hub.Message({
    id,
    accountId: id.startsWith('eve') ? 'eve' : 'ann',
    threadId: `${id}-thread`,
    subject: `About ${id}`,
    date: new Date(),
    to: to.map(email => new hub.Contact({ email })),
  });
  for (const [plugin, value] of Object.entries(plugins)) {
    message.directlyAttachMetadata(plugin, value);
  }
  return message;
}

it('lists what readers did, counts what is new, and notifies once for each conversation', async () => {
  const opens = [open(60), open(50), open(40, 'stranger@example.org')];
  const links = [
    { url: 'https://a.example/', title: 'Plan', click_data: [open(10, 'bob@example.org')] },
    { url: 'https://b.example/' },
  ];
  mail.persist(
    sent('one', ['bob@example.org'], {
      'open-tracking': { open_count: 3, open_data: opens },
      'link-tracking': { tracked: true, links },
    }),
    sent('two', ['bob@example.org', 'cleo@example.org'], {
      'open-tracking': { open_count: 1, open_data: [open(20)] },
    }),
    sent('never', ['bob@example.org'], {
      'open-tracking': { open_count: 0, open_data: [open(5)] },
    }),
    sent('eve', ['bob@example.org'], { 'open-tracking': { open_count: 1, open_data: [open(5)] } }),
  );
  const { FocusedPerspectiveStore } = hub;
  vi.spyOn(FocusedPerspectiveStore, 'sidebarAccountIds').mockReturnValue(['ann']);
  store.activate();
  await vi.waitFor(() => expect(store.actions()).toHaveLength(5), 10_000);

  const rows = store.actions().map(({ title, recipient }) => `${title}: ${recipient?.email}`);
  expect(rows).toEqual([
    'Plan: bob@example.org',
    'About two: undefined',
    'About one: undefined',
    'About one: bob@example.org',
    'About one: bob@example.org',
  ]);
  expect(store.unreadCount()).toBe(5);
  // All of it is older than this first start.
  expect(notify).not.toHaveBeenCalled();

  Object.assign(AppEnv.savedState, { activityListNotified: now - 100 });
  FocusedPerspectiveStore.trigger({ isSameList: false });
  const shown = notify.mock.calls.map(
    ([options]: any[]) => `${options.title}: ${options.subtitle}`,
  );
  expect(shown).toEqual([
    'New click: bob@example.org recently clicked Plan',
    'New open: Someone recently opened About two',
    'New open: Someone recently opened About one',
  ]);

  page.config.set('core.notifications.enabledForRepeatedTrackingEvents', false);
  FocusedPerspectiveStore.trigger({ isSameList: false });
  expect(store.actions().map(({ timestamp }) => now - timestamp)).toEqual([10, 20, 40, 60]);

  markViewed();
  expect(store.unreadCount()).toBe(0);
  mail.persist(
    sent('late', ['bob@example.org'], {
      'open-tracking': { open_count: 1, open_data: [open(-3600)] },
    }),
  );
  await vi.waitFor(() => expect(store.unreadCount()).toBe(1));
  expect(notify).toHaveBeenCalledTimes(4);
});

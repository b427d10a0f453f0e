/*
 * Runs one client on a session bus together with a notification service, a tray, a launcher's
 * listener and a settings portal, and checks what the desktop gets to see and when the program
 * ends. The tests share the client and its mail and depend on their order: unread counts, sent
 * messages and the stopped tray carry over from one to the next. A small package in the window
 * supplies the functions that wait for the first sync and that send a message while closing the
 * window.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type {} from '../app/src/global/app-env';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { letter } from './engine-bed';
import { logIn } from './mail-server/log-in';
import { SessionBus } from '../host/session-bus';
import { startNotificationService, type NotificationService } from './notification-service';
import { startSettingsPortal } from './settings-portal';
import { startTray, type Tray } from './tray';
import { trialAccounts } from './trial/accounts';

vi.setConfig({ testTimeout: 60_000, hookTimeout: 120_000 });

const [{ email }] = trialAccounts;
const patiently = { timeout: 20_000 };

/** Somebody who sends a message and closes the window at once. */
const GOODBYE = `
const { Actions, Contact, DraftFactory, DraftStore, FolderSyncProgressStore } = require('quenby-exports');
exports.activate = () => {
  window.untilMailIsRead = () => FolderSyncProgressStore.whenSyncComplete();
  window.sayGoodbye = async () => {
    const to = [new Contact({ email: 'ben@example.org' })];
    const draft = await DraftFactory.createDraft({ subject: 'Goodbye', to });
    const session = DraftStore._createSession(draft.headerMessageId, draft);
    session.changes.add({ body: 'See you' });
    await session.changes.commit();
    Actions.sendDraft(draft.headerMessageId);
    window.close();
  };
};
exports.deactivate = () => {};
`;

let running: ClientWithMail;
let page: Page;
let notifications: NotificationService;
let tray: Tray;
let launcher: SessionBus;
let numberOnIcon: number | undefined;

beforeAll(async () => {
  running = await startClientWithMail({
    fill: server => server.deliver(email, letter('Old news')),
    packages: { goodbye: GOODBYE },
  });
  page = running.page;
  // Also services that come up after the program.
  const address = running.options.env.DBUS_SESSION_BUS_ADDRESS!;
  notifications = await startNotificationService(address);
  tray = await startTray(address);
  launcher = await SessionBus.connect(address);
  // The second argument holds pairs of a name and a variant, which is a signature with its
  // contents. Only the first pair is read, so the count has to come first.
  await launcher.onSignal({ interface: 'com.canonical.Unity.LauncherEntry' }, ({ body }) => {
    const [, [[, [, [count]]]]] = body as [string, [[string, [unknown, [number]]]]];
    numberOnIcon = count;
  });
  await page.locator('.thread-list .subject', { hasText: 'Old news' }).waitFor();
  await page.evaluate(() => AppEnv.commands.dispatch('navigation:split-mode-off'));
  // The packages that need not be there at once.
  const isReady = () => AppEnv.packages.isPackageActive('unread-notifications');
  // Without this package active, mail that is delivered would be announced by nobody.
  await vi.waitUntil(() => page.evaluate(isReady), patiently);
  // Mail that the sync engine finds at its first look into the folder is no news.
  await page.evaluate(() => (window as any).untilMailIsRead());
  // Nor is what was sent before the notifications were there, and mail names no more than the second.
  await new Promise(resolve => setTimeout(resolve, 1000));
});
afterAll(async () => {
  // The optional calls matter when beforeAll fails halfway: what did start must still be stopped.
  notifications?.stop();
  launcher?.close();
  tray?.stop();
  await running?.stop();
});

const deliver = (...subjects: string[]) => {
  const headers = [`Date: ${new Date().toUTCString()}`];
  for (const subject of subjects) running.server.deliver(email, letter(subject, { headers }));
};
const bodies = () => notifications.shown.map(({ body }) => body);
const isVisible = () => page.evaluate(() => window.quenbyHost!.state.window.isVisible);

/**
 * Marks the mail as seen over a connection of its own to the first account, so the client can
 * learn of it only from the server.
 */
async function readElsewhere(subject: string) {
  const connection = await logIn(running.server, trialAccounts[0]);
  try {
    await connection.mailboxOpen('INBOX');
    await connection.messageFlagsAdd({ subject }, ['\\Seen']);
  } finally {
    await connection.logout();
  }
}

it('announces new mail, and opens it in the main window from out of sight', async () => {
  await page.evaluate(() => AppEnv.hide());
  await expect.poll(isVisible, patiently).toBe(false);
  deliver('Lunch <b>&</b> more');
  // The service may take the body as markup, so the subject must arrive escaped: `<b>` becomes
  // `&lt;b&gt;` and `&` becomes `&amp;`.
  await expect.poll(bodies, patiently).toEqual(['Lunch &lt;b&gt;&amp;&lt;/b&gt; more']);
  const { id, title } = notifications.shown[0]!;
  expect(title).toBe('Ben');
  notifications.click(id);
  await expect.poll(isVisible, patiently).toBe(true);
  await page.locator('.message-subject', { hasText: 'Lunch <b>&</b> more' }).first().waitFor();
  // The other account's mail stays in the list behind it.
  const listed = () => AppEnv.savedState.perspective.accountIds;
  expect(await page.evaluate(listed)).toEqual(trialAccounts.map(({ life }) => life));
});

it('takes a notification away when the mail is read elsewhere', async () => {
  deliver('Minutes');
  // The whole list is compared, so the notification clicked in the test before must be gone as
  // well.
  await expect.poll(bodies, patiently).toEqual(['Minutes']);
  await readElsewhere('Minutes');
  await expect.poll(bodies, patiently).toEqual([]);
});

it('shows in the tray and on its icon how much is unread', async () => {
  // A tray item's tooltip consists of icon name, pixmaps, title and text, in this order; index 2
  // is the title.
  const toolTip = async () => (await tray.read('ToolTip'))[2];
  // Three letters have come so far. Lunch was opened and Minutes was marked as seen, which leaves
  // Old news.
  await expect.poll(toolTip, patiently).toBe('1 unread messages');
  expect(numberOnIcon).toBe(1);
  deliver('Plans');
  await page.locator('.thread-list .subject', { hasText: 'Plans' }).waitFor();
  // Less patience than elsewhere: once the mail is in the list, the count must follow promptly.
  await expect.poll(toolTip, { timeout: 2000 }).toBe('2 unread messages');
  expect(numberOnIcon).toBe(2);
});

it('takes on the colours of the desktop', async () => {
  const portal = await startSettingsPortal(running.options.env.DBUS_SESSION_BUS_ADDRESS!);
  const colours = () =>
    page.evaluate(() => {
      const accent = getComputedStyle(document.documentElement).getPropertyValue('--system-accent');
      return [AppEnv.themes.getActiveTheme()!.name, accent];
    });
  await page.evaluate(() => AppEnv.config.set('core.appearance.useSystemAccent', true));
  // The portal gives each part of the colour from 0 to 1: 1 is ff, 0.5 of 255 rounds to 128, which
  // is 80, and 0 is 00.
  portal.change({ isDark: true, accentColor: [1, 0.5, 0] });
  await expect.poll(colours, patiently).toEqual(['ui-dark', expect.stringContaining('#ff8000')]);
  // Only the brightness is sent this time, and the accent from before must remain.
  portal.change({ isDark: false });
  await expect.poll(colours, patiently).toEqual(['ui-light', expect.stringContaining('#ff8000')]);
  portal.stop();
});

it('sums up much mail at once, and is quiet when the person wants that', async () => {
  notifications.isInhibited = true;
  await new Promise(resolve => setTimeout(resolve, 5000)); // the last answer holds that long
  deliver('Unheard');
  await page.locator('.thread-list .subject', { hasText: 'Unheard' }).waitFor();
  // That nothing comes can only be told after a notification has had time to appear, so the check
  // waits on after the mail is listed.
  await new Promise(resolve => setTimeout(resolve, 1000));
  expect(bodies()).not.toContain('Unheard');

  notifications.isInhibited = false;
  // The answer that notifications are unwanted is held just as long, and mail delivered sooner
  // could still be kept quiet.
  await new Promise(resolve => setTimeout(resolve, 5000));
  deliver('1', '2', '3', '4', '5');
  // Looks at the last notification alone, since earlier ones may still be shown.
  await expect
    .poll(() => notifications.shown.at(-1), patiently)
    .toMatchObject({ title: '5 new messages', body: 'Ben' });
});

/**
 * Everything the server has accepted since it started, across restarts of the client.
 */
const received = () => running.server.received.map(({ message }) => String(message));

it('quits out of the tray, but not before all mail has left', async () => {
  await page.evaluate(() => (window as any).sayGoodbye());
  await tray.choose('Quit Quenby');
  expect(await running.client.ended).toBe(0);
  // Read right after the program has ended, so the message must have left before that.
  expect(received()).toEqual([expect.stringContaining('Subject: Goodbye')]);
  // The old page went with its process; the tests below need the new one.
  page = await running.restart();
});

it('comes back when a message is refused that was sent right before the window was closed', async () => {
  // From here on no tray shows the program, which the last test needs too.
  tray.stop();
  // 554 is a permanent refusal in SMTP. The function that comes back ends the refusing, and it
  // must be called before the next test sends.
  const accept = running.server.smtp.refuse({ at: 'message', code: 554 });
  await page.evaluate(() => (window as any).sayGoodbye());
  // Hidden has to be seen first, or the window that has not closed yet would pass for one that
  // came back.
  await expect.poll(isVisible, patiently).toBe(false);
  await expect.poll(isVisible, patiently).toBe(true);
  accept();
  const isComposer = (window: Page) => window.url().includes('composer');
  const composer = await vi.waitUntil(() => running.client.windows().find(isComposer), patiently);
  // A composer left open would keep the main window from being the last one in the next test.
  await composer.evaluate(() => AppEnv.close());
});

it('ends with its last window where no tray shows it, but not before all mail has left', async () => {
  await page.evaluate(() => (window as any).sayGoodbye());
  expect(await running.client.ended).toBe(0);
  // The first entry is the Goodbye of the tray test. Exactly one more may follow, so the refused
  // message must not be among them.
  expect(received().slice(1)).toEqual([expect.stringContaining('Subject: Goodbye')]);
});

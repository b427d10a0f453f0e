/*
 * Runs one mail client against a test mail server and checks that each mail rule takes effect
 * once, whether the client or the server carries it out. A small package loaded into the client
 * puts helpers on `window`, through which tests add rules; results are then read from the server
 * over a separate login. The tests run in order and share everything: mail, rules and the list of
 * forwarded messages pile up from one to the next, so counts and positions in later tests depend
 * on the earlier ones.
 */
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type {} from '../app/src/global/app-env';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { letter } from './engine-bed';
import { logIn } from './mail-server/log-in';
import { trialAccounts } from './trial/accounts';

vi.setConfig({ testTimeout: 60_000, hookTimeout: 120_000 });

/**
 * The same account that `marksIn` logs in with, so what is delivered here can be read back there.
 */
const [{ email }] = trialAccounts;
/**
 * For `expect.poll`, which by default gives up after one second, too soon for a round trip through
 * client and server.
 */
const patiently = { timeout: 20_000 };

/** Makes rules as the preferences do: each a test of the subject, and what is to happen. */
const RULES = `
const {
  Actions, AccountStore, CategoryStore, FolderSyncProgressStore, MailRulesStore, MessageStore,
  NativeNotifications,
} = require('quenby-exports');
exports.activate = () => {
  window.announced = [];
  const display = NativeNotifications.displayNotification.bind(NativeNotifications);
  NativeNotifications.displayNotification = options => {
    window.announced.push(options.subtitle);
    return display(options);
  };
  window.whenSyncComplete = () => FolderSyncProgressStore.whenSyncComplete();
  window.popOut = () => Actions.popoutThread(MessageStore.thread());
  window.addRule = (comparatorKey, value, templateKey, argument) => {
    const [{ id: accountId }] = AccountStore.accounts();
    const folder = CategoryStore.categories(accountId).find(({ path }) => path === argument);
    Actions.addMailRule({
      accountId,
      conditions: [{ templateKey: 'subject', comparatorKey, value }],
      actions: [{ templateKey, value: folder ? folder.id : argument }],
    });
    // The mail server leaves what comes after a rule that it cannot carry out.
    Actions.reorderMailRule(MailRulesStore.rules().at(-1).id, 0);
  };
};
exports.deactivate = () => {};
`;

let running: ClientWithMail;
/**
 * Replaced after every restart, because the former page belongs to a program that has ended.
 * Helpers that outlive a restart must read this variable when they are called.
 */
let page: Page;

beforeAll(async () => {
  running = await startClientWithMail({
    fill(server) {
      server.deliver(email, letter('Old news'));
      // `addRule` looks the folder up by its path to get the id. A rule made while the client does
      // not know "Bills" would hold the bare name instead.
      server.deliver(email, letter('Old bill'), 'Bills');
    },
    packages: { rules: RULES },
  });
  page = running.page;
  page.setDefaultTimeout(20_000);
  const oldNews = page.locator('.thread-list .list-item', { hasText: 'Old news' });
  await oldNews.waitFor();
  // The package that announces mail comes seconds after the window, together with this one.
  await page.waitForFunction(() => AppEnv.packages.isPackageActive('unread-notifications'));
  // Mail that the sync engine finds at its first look into the folder is no news.
  await page.evaluate(() => (window as any).whenSyncComplete());
  // `popOut` takes the thread that is open in the message view, so the thread must be shown before
  // it is called.
  await oldNews.click();
  await page.locator('.message-subject', { hasText: 'Old news' }).first().waitFor();
  await page.evaluate(() => (window as any).popOut());
  // Waits for the second window, so that two are open while the first test sorts its mail. Windows
  // without the parameter give undefined, hence the fallback to false.
  await running.client.page(url => url.searchParams.get('window')?.startsWith('thread-') ?? false);
});
// `running` is still undefined if the start itself failed; the question mark keeps that first
// error from being joined by another.
afterAll(() => running?.stop());

/** By subject, what a message is marked with. */
async function marksIn(folder: string): Promise<Record<string, readonly string[]>> {
  // Asks the server directly, so a change that only the client's own display shows does not count.
  const connection = await logIn(running.server, trialAccounts[0]);
  try {
    await connection.mailboxOpen(folder);
    const messages = await connection.fetchAll('1:*', { envelope: true, flags: true });
    // Subjects serve as keys: of two messages with the same subject in a folder, the later entry
    // replaces the earlier one.
    return Object.fromEntries(
      messages.map(({ envelope, flags }) => [envelope!.subject!, [...flags!]]),
    );
  } finally {
    await connection.logout();
  }
}

/** Whether each message is starred. */
async function subjectsIn(folder: string): Promise<Record<string, boolean>> {
  const marks = Object.entries(await marksIn(folder));
  return Object.fromEntries(
    marks.map(([subject, flags]) => [subject, flags.includes('\\Flagged')]),
  );
}

/**
 * The date header holds whole seconds. Without the added second, a message made at 12.7 s would be
 * dated 12, before it was made; with it, 13.7 is cut to 13, which is still ahead.
 */
const news = (subject: string, ...headers: string[]) =>
  letter(subject, { headers: [`Date: ${new Date(Date.now() + 1000).toUTCString()}`, ...headers] });

// The mail server takes over what it can do within seconds, and cannot read expressions.
it('sorts each new message once, whatever windows are open', async () => {
  await page.evaluate(() => {
    const { addRule } = window as any;
    // Each call moves its rule to the top, so the order ends up reversed: forward, star, folder.
    // "Report" is expected to match both expressions despite its capital, and so to be starred and
    // forwarded; "Lunch" matches none and stays as it came.
    addRule('matchesExpression', 'bill', 'changeFolder', 'Bills');
    addRule('matchesExpression', '^rep.rt$', 'star');
    addRule('matchesExpression', '^report$', 'forward', 'boss@example.com');
  });
  for (const subject of ['Bill 1', 'Report', 'Bill 2', 'Lunch']) {
    running.server.deliver(email, news(subject));
  }
  // What the person has written to a mailing list comes back from there.
  const own = news('Who pays the bill?', `From: ${email}`, 'To: choir@example.com');
  running.server.deliver(email, own);
  // Compares only the named messages, since "Old bill" lies in this folder too. The inbox below is
  // compared in full, which shows that nothing filed has stayed behind.
  await expect
    .poll(() => subjectsIn('Bills'), patiently)
    .toMatchObject({ 'Bill 1': false, 'Bill 2': false, 'Who pays the bill?': false });
  await expect
    .poll(() => subjectsIn('INBOX'), patiently)
    .toEqual({ 'Old news': false, Lunch: false, Report: true });
  await expect.poll(() => running.server.received.length, patiently).toBe(1);
  expect(running.server.received.map(({ to }) => to)).toEqual([['boss@example.com']]);
  // Sorted, so that the order of announcing does not matter. The filed bills and the person's own
  // message must be missing from the list.
  const announced = () => page.evaluate(() => (window as any).announced.toSorted());
  await expect.poll(announced, patiently).toEqual(['Lunch', 'Report']);
  // By this the same rule on another computer knows of it.
  expect((await marksIn('INBOX'))['Report']).toContainEqual(
    expect.stringMatching(/^quenby-forwards-/),
  );
});

it('leaves to the mail server what that can do while the program is closed', async () => {
  const { server } = running;
  await page.evaluate(() => {
    const { addRule } = window as any;
    addRule('beginsWith', 'invoice', 'changeFolder', 'Bills');
    addRule('equals', 'offer', 'forward', 'team@example.com');
  });
  // Nothing may be stored yet, which counts as an empty list. Two are expected although five rules
  // exist: the three with expressions stay with the client, and the two new ones stand above them.
  const owned = () => page.evaluate(() => localStorage.getItem('quenby.sieve.owned.private'));
  await expect.poll(async () => JSON.parse((await owned()) ?? '[]'), patiently).toHaveLength(2);
  // The window hears of it, or has just begun to sort it.
  server.deliver(email, news('Bill 3'));
  // From here to the restart only the mail server can act on rules.
  await running.client.stop();

  // `receive` passes the message through the recipient's filters and resolves when that is done,
  // so the checks below need no polling.
  for (const subject of ['Invoice', 'Offer', 'Report']) await server.receive(email, news(subject));
  expect(await subjectsIn('Bills')).toHaveProperty('Invoice');
  // Skips the message that the first test had forwarded.
  const recipients = () => server.received.slice(1).flatMap(({ to }) => to);
  expect(recipients()).toEqual(['team@example.com']);

  page = await running.restart();
  // The client catches up on "Report", whose rule is an expression, and must not send "Offer" a
  // second time.
  await expect.poll(recipients, patiently).toEqual(['team@example.com', 'boss@example.com']);
  await expect.poll(() => subjectsIn('Bills'), patiently).toHaveProperty(['Bill 3']);
});

it('makes a rule after the example of a message, and sorts by it what is there', async () => {
  const row = page.locator('.thread-list .list-item', { hasText: 'Lunch' });
  await row.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Create Rule From This Email...' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('textbox', { name: 'Subject contains' }).fill('LUNCH');
  // No action is chosen yet, so this click only brings up the message and the dialog stays open.
  // The rule comes from the second click.
  await dialog.getByRole('button', { name: 'Create Rule' }).click();
  await dialog.getByText('Choose what the rule should do.').waitFor();
  await dialog.getByRole('checkbox', { name: 'Star' }).check();
  await dialog.getByRole('checkbox', { name: 'Also run on mail' }).check();
  await dialog.getByRole('button', { name: 'Create Rule' }).click();
  await expect
    .poll(() => subjectsIn('INBOX'), patiently)
    .toMatchObject({ 'Old news': false, Lunch: true });
});

it('changes rules in the preferences', async () => {
  await page.keyboard.press('Control+,');
  await page.getByRole('tab', { name: 'Mail Rules' }).click();
  // A function, as are the locators below: each call starts from the current `page`, while a
  // stored locator would stay bound to the window from before the restart.
  const list = () => page.locator('.rule-list');
  const names = () => list().locator('.rule-name').allTextContents();
  const selected = () => list().locator('.selected .rule-name').textContent();
  // The three rules of the first test and the two of the second, none of which was given a name.
  // The one from the dialog was not moved to the top and so comes last.
  const untitled = Array(5).fill('Untitled Rule');
  expect(await names()).toEqual([...untitled, 'ben@example.org + LUNCH']);

  await list().getByRole('button', { name: 'Add' }).click();
  // Without the focus in the name field, the typed letters would go elsewhere.
  await list().locator('input:focus').waitFor();
  await page.keyboard.type('Newsletters');
  await page.keyboard.press('Enter');
  expect(await names()).toEqual([...untitled, 'ben@example.org + LUNCH', 'Newsletters']);
  await page.keyboard.press('u'); // leads back from mail alone
  const value = () => page.locator('.rule-details').getByRole('textbox', { name: 'From' });
  // What is said of the rule by and by leaves its fields below the pointer.
  const place = await value().boundingBox();
  await page.locator('.rule-state').waitFor();
  expect(await value().boundingBox()).toEqual(place);
  await value().pressSequentially('news@');
  // The top rule is the one added last through `addRule`: it forwards "offer" to the team address.
  // That is why this address must be gone from the published rules after the restart.
  await list().locator('.list-item').first().click();
  await list().getByRole('button', { name: 'Delete' }).click();
  await page.locator('quenby-message-box').getByRole('button', { name: 'Delete' }).click();
  await expect
    .poll(names)
    .toEqual([...untitled.slice(1), 'ben@example.org + LUNCH', 'Newsletters']);
  expect(await selected()).toBe('Untitled Rule');

  // Also a change of the last moment is there after a restart.
  page = await running.restart();
  const published = () =>
    page.evaluate(() => localStorage.getItem('quenby.sieve.published.private'));
  expect(await published()).not.toContain('team@example.com');
  await page.locator('.thread-list .list-item').first().waitFor();
  await page.keyboard.press('Control+,');
  await page.getByRole('tab', { name: 'Mail Rules' }).click();
  await list().getByText('Newsletters').click();
  expect(await value().inputValue()).toBe('news@');
  // Four untitled rules are left of five, plus the one from the dialog and "Newsletters".
  expect(await names()).toHaveLength(6);
});

// Chromium begins anew when it cannot write down what it has stored.
it('has the rules after a crash for which Chromium has lost its storage', async () => {
  // The preferences are still open from the test before.
  const list = page.locator('.rule-list');
  await list.getByRole('button', { name: 'Add' }).click();
  const { client, options } = running;
  // Reads `page` at each call, so after the restart the same function asks the new window.
  const saved = () => page.evaluate(() => JSON.parse(localStorage.getItem('MailRules-V2')!));
  await expect.poll(saved, patiently).toHaveLength(7);
  const rules = await saved();
  // The kill leaves the client no time to save, so the file must already hold the newest rule,
  // recognised by its id.
  await expect
    .poll(() => readFile(join(options.configDir, 'kept-storage.json'), 'utf8'), patiently)
    .toContain(rules.at(-1).id);
  client.process.kill('SIGKILL');
  // The process has to be gone before its storage is deleted, or it could still write there.
  await client.ended;
  // Fails if the folder does not exist, so the test cannot pass without having removed anything.
  await rm(join(options.configDir, 'browser', 'Default', 'Local Storage'), { recursive: true });

  page = await running.restart();
  expect(await saved()).toEqual(rules);
});

it('files what the mail server has thrown away, but leaves its conversation where it is', async () => {
  const { server } = running;
  // Delivered before the two rules exist, so it stays in the inbox as the start of the
  // conversation.
  server.deliver(email, letter('Shop receipt', { headers: ['Message-ID: <shop@example.org>'] }));
  await page.evaluate(() => {
    const { addRule } = window as any;
    addRule('matchesExpression', 'receipt', 'changeFolder', 'Bills');
    addRule('contains', 'shop', 'moveToTrash');
  });
  const published = () =>
    page.evaluate(() => localStorage.getItem('quenby.sieve.published.private'));
  // The server can only throw the next messages away once it has the new rule.
  await expect.poll(published, patiently).toContain('shop');
  const answer = ['In-Reply-To: <shop@example.org>', 'References: <shop@example.org>'];
  const date = `Date: ${new Date(Date.now() + 1000).toUTCString()}`;
  // The subject matches both rules: the server puts the answer into the trash for "shop", and the
  // client then files it for "receipt", an expression. "Shop news" matches only the first and
  // stays in the trash.
  await server.receive(email, letter('Re: Shop receipt', { headers: [...answer, date] }));
  await server.receive(email, news('Shop news'));
  // It looks into other folders than the inbox every two minutes.
  await page.evaluate(() => AppEnv.drovanBridge.sendSyncMailNow());
  await expect.poll(() => subjectsIn('Bills'), patiently).toHaveProperty(['Re: Shop receipt']);
  expect(await subjectsIn('Bills')).not.toHaveProperty(['Shop receipt']);
  expect(await subjectsIn('INBOX')).toHaveProperty(['Shop receipt']);
  expect(await subjectsIn('Trash')).toHaveProperty(['Shop news']);
});

// By now a second window or another run would have sent them, too.
it('has forwarded each message once', () => {
  // One entry from the first test, then two from the second. Nothing is polled, as the point is
  // that no further one has arrived.
  expect(running.server.received.flatMap(({ to }) => to)).toEqual([
    'boss@example.com',
    'team@example.com',
    'boss@example.com',
  ]);
});

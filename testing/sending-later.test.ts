import { setTimeout as pause } from 'node:timers/promises';
import { simpleParser } from 'mailparser';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { press } from './client';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { letter } from './engine-bed';
import type { MailServer } from './mail-server';
import { logIn } from './mail-server/log-in';
import { SettableClock } from './settable-clock';
import { trialAccounts } from './trial/accounts';

vi.setConfig({ testTimeout: 150_000, hookTimeout: 120_000 });

declare global {
  interface Window {
    /** What packages can import. */
    hub: typeof import('../app/src/global/quenby-exports');
  }
}

const [{ email }] = trialAccounts;
const patiently = { timeout: 60_000 };
/** The engine tells only once of a time that passed while the program was off, and after 15 seconds. */
const AFTER_START_MS = 25_000;
/** Longer than anything waits that can still be taken back. */
const UNDO_MS = 6000;
const DAY_MS = 86_400_000;

let clock: SettableClock;
let running: ClientWithMail;
let server: MailServer;
let page: Page;
/** When the program was started last. */
let startedAt: number;

beforeAll(async () => {
  const headers = ['From: Ben Hill <ben@example.org>', `To: Nora Lind <${email}>`];
  clock = await SettableClock.make();
  running = await startClientWithMail({
    env: clock.env,
    fill(filled) {
      for (const subject of [
        'Lunch',
        'Picnic',
        'Minutes',
        'Harvest',
        'Choir',
        'Concert',
        'Regatta',
      ]) {
        filled.deliver(email, letter(subject, { headers, text: `About ${subject}` }));
      }
    },
    packages: { hub: "window.hub = require('quenby-exports');" },
  });
  ({ server, page } = running);
  await page.getByText('Inbox').first().waitFor();
});
afterAll(async () => {
  await running?.stop();
  await clock?.remove();
});

async function returnToInbox(): Promise<void> {
  const back = page.getByTitle('Return to Inbox');
  if (await back.isVisible()) await back.click();
}

/** Begins to answer a message. */
async function answer(subject: string, text: string): Promise<void> {
  await returnToInbox();
  await page.getByText(subject, { exact: true }).first().click();
  await page.getByText('Write a reply…').click(patiently);
  await page.locator('[data-slate-editor]:focus').waitFor(patiently);
  await page.keyboard.type(text);
}

async function choose(option: string, composer = page): Promise<void> {
  await composer.getByTitle('Send Later…').click();
  await composer.locator('.send-later-popover').getByText(option).click();
}

/** Has the only scheduled draft leave in some seconds instead of at the hour that was chosen. */
const bringForward = (seconds: number) =>
  page.evaluate(async wait => {
    const { Actions, DatabaseStore, Message, SyncbackMetadataTask } = window.hub;
    const drafts = await DatabaseStore.findAll(Message, { draft: true });
    const model = drafts.find(draft => draft.metadataForPluginId('send-later')?.expiration)!;
    const value = { expiration: Date.now() + wait * 1000 };
    const pluginId = 'send-later';
    Actions.queueTask(SyncbackMetadataTask.forSaving({ model, pluginId, value }));
  }, seconds);

/** How often the answer to a message has left. */
async function timesSent(subject: string): Promise<number> {
  const mails = await Promise.all(server.received.map(({ message }) => simpleParser(message)));
  return mails.filter(mail => mail.subject === `Re: ${subject}`).length;
}

it('sends a draft once at its time, also when that passes while the program is off', async () => {
  await answer('Lunch', 'Gladly.');
  await choose('In 2 hours');
  await page.getByText('Sending in 2 hours').waitFor(patiently);
  await bringForward(2);
  await pause(200);
  page = await running.restart();
  await expect.poll(() => timesSent('Lunch'), patiently).toBe(1);
});

it('reminds of mail that nobody has answered, and not of the other', async () => {
  // Reminders are for people who are signed in.
  await page.evaluate(() => AppEnv.config.set('identity', { id: 'nora' }));
  for (const subject of ['Choir', 'Concert']) {
    await answer(subject, 'Shall we?');
    await page.locator('.composer-action-bar-wrap').getByTitle('Set Reminder').click();
    await page.locator('.send-reminders-popover').getByText('In 3 Days').click();
    await page.keyboard.press('Control+Enter');
    await expect.poll(() => timesSent(subject), patiently).toBe(1);
  }
  const [reply] = server.received.slice(-1);
  const { messageId } = await simpleParser(reply!.message);
  const headers = [`In-Reply-To: ${messageId}`, `References: ${messageId}`];
  server.deliver(email, letter('Re: Concert', { headers, text: 'Gladly!' }));
  await returnToInbox();
  await page.getByText('Reminders', { exact: true }).first().click();
  const row = (subject: string) => page.locator('.thread-list').getByText(subject, { exact: true });
  await row('Concert').waitFor({ state: 'detached', ...patiently });
  await row('Choir').waitFor(patiently);

  await page.evaluate(async () => {
    const { Actions, DatabaseStore, SyncbackMetadataTask, Thread } = window.hub;
    const pluginId = 'send-reminders';
    const threads = await DatabaseStore.findAll(Thread, [
      Thread.attributes.pluginMetadata.contains(pluginId),
    ]);
    for (const model of threads) {
      const value = { ...model.metadataForPluginId(pluginId), expiration: Date.now() + 1000 };
      Actions.queueTask(SyncbackMetadataTask.forSaving({ model, pluginId, value }));
    }
  });
  const before = server.received.length;
  await expect.poll(() => server.received.length, patiently).toBe(before + 1);
  await page.getByText('Inbox', { exact: true }).first().click();
  const first = page.locator('.thread-list .list-item').first();
  await expect.poll(() => first.innerText(), patiently).toContain('Choir');
  await expect.poll(() => first.getAttribute('class')).toContain('thread-list-reminder-item');
  // All that was due before has passed in the next run, too: the last test looks what came of it.
  page = await running.restart();
  startedAt = Date.now();
});

it('takes a draft back in the last moment', async () => {
  await answer('Picnic', 'No!');
  await choose('Tomorrow Morning');
  await bringForward(4);
  await choose('Unschedule Send');
});

it('keeps an untouched draft that was scheduled, and lists it with its time', async () => {
  await page.evaluate(() => {
    const { Actions, Contact } = window.hub;
    Actions.composeNewDraftToRecipient(new Contact({ name: 'Ben', email: 'ben@example.org' }));
  });
  const composer = await running.client.page(url =>
    (url.searchParams.get('window') ?? '').startsWith('composer-'),
  );
  await choose('In 1 hour', composer);
  await press(composer, 'Send Anyway');
  await expect.poll(() => composer.isClosed(), patiently).toBe(true);
  await returnToInbox();
  await page.getByText('Drafts', { exact: true }).first().click();
  await page.getByText('Scheduled for').waitFor(patiently);
  await page.getByTitle('Cancel Send Later').click();
  await page.getByText('Scheduled for').waitFor({ state: 'detached' });
  await page.getByText('Inbox', { exact: true }).first().click();
});

it('sends and archives together, or not at all', async () => {
  const archived = async () => {
    const connection = await logIn(server);
    try {
      await connection.mailboxOpen('Archive');
      const messages = await connection.fetchAll('1:*', { envelope: true }).catch(() => []);
      return messages.map(({ envelope }) => envelope?.subject);
    } finally {
      await connection.logout();
    }
  };
  const sendAndArchive = async () => {
    await page.locator('.btn-send .secondary-picker').click();
    await page.locator('.btn-send .secondary-items .item').click();
  };
  await answer('Harvest', 'Well done!');
  await sendAndArchive();
  await page.getByText('Undo', { exact: true }).click();
  await page.locator('[data-slate-editor]').getByText('Well done!').waitFor(patiently);
  await pause(7000);
  expect([await timesSent('Harvest'), await archived()]).toEqual([0, []]);

  await sendAndArchive();
  await expect.poll(archived, patiently).toEqual(['Harvest']);
  await expect.poll(() => timesSent('Harvest'), patiently).toBe(1);
});

it('waits for a pause of somebody who writes the draft in a window of its own', async () => {
  await answer('Regatta', 'We');
  await choose('In 2 hours');
  await page.getByTitle('Popout composer…').click();
  const composer = await running.client.page(url =>
    (url.searchParams.get('window') ?? '').startsWith('composer-'),
  );
  await composer.locator('[data-slate-editor]').getByText('We').click(patiently);
  await composer.keyboard.press('End');
  await bringForward(1);
  const rest = ' come, all of us and the dog';
  await composer.keyboard.type(rest, { delay: 500 });
  expect(await timesSent('Regatta')).toBe(0);
  await expect.poll(() => timesSent('Regatta'), patiently).toBe(1);
  expect((await simpleParser(server.received.at(-1)!.message)).text).toContain(`We${rest}`);
});

it('sends once what could be taken back while the clock was set back by a day', async () => {
  await answer('Minutes', 'Thank you!');
  await page.keyboard.press('Control+Enter');
  await page.getByText('Undo', { exact: true }).waitFor();
  await clock.setBack(DAY_MS, page);
  await expect.poll(() => timesSent('Minutes'), patiently).toBe(1);
  await pause(6000);
  await clock.setBack(0, page);
});

it('has sent nothing again, and nothing that was taken back', async () => {
  await pause(Math.max(startedAt + AFTER_START_MS, Date.now() + UNDO_MS) - Date.now());
  const mails = await Promise.all(server.received.map(({ message }) => simpleParser(message)));
  // The first is the reminder.
  const answered = ['Choir', 'Concert', 'Harvest', 'Lunch', 'Minutes', 'Regatta'];
  const sent = ['Choir', ...answered.map(subject => `Re: ${subject}`)];
  expect(mails.map(({ subject }) => subject).sort()).toEqual(sent);
  await returnToInbox();
  await page.getByText('Picnic', { exact: true }).first().click();
  await page.locator('[data-slate-editor]').getByText('No!').waitFor(patiently);
});

import { setTimeout as pause } from 'node:timers/promises';
import { simpleParser } from 'mailparser';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { letter } from './engine-bed';
import type { MailServer } from './mail-server';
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

let running: ClientWithMail;
let server: MailServer;
let page: Page;

beforeAll(async () => {
  const headers = ['From: Ben Hill <ben@example.org>', `To: Nora Lind <${email}>`];
  running = await startClientWithMail({
    fill(filled) {
      for (const subject of ['Lunch', 'Picnic', 'Choir']) {
        filled.deliver(email, letter(subject, { headers, text: `About ${subject}` }));
      }
    },
    packages: { hub: "window.hub = require('quenby-exports');" },
  });
  ({ server, page } = running);
  await page.getByText('Inbox').first().waitFor();
});
afterAll(() => running?.stop());

/** Begins to answer a message. */
async function answer(subject: string, text: string): Promise<void> {
  const back = page.getByTitle('Return to Inbox');
  if (await back.isVisible()) await back.click();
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

const sentSubjects = async () =>
  (await Promise.all(server.received.map(({ message }) => simpleParser(message)))).map(
    ({ subject }) => subject,
  );

it('sends a draft once at its time, also when that passes while the program is off', async () => {
  await answer('Lunch', 'Gladly.');
  await choose('In 2 hours');
  await page.getByText('Sending in 2 hours').waitFor(patiently);
  await bringForward(2);
  await pause(200);
  page = await running.restart();
  await expect.poll(sentSubjects, patiently).toEqual(['Re: Lunch']);

  // What it was scheduled for has passed in the next run, too.
  page = await running.restart();
  await pause(AFTER_START_MS);
  expect(await sentSubjects()).toEqual(['Re: Lunch']);
});

it('keeps what was taken back in the last moment', async () => {
  await answer('Picnic', 'No!');
  await choose('Tomorrow Morning');
  await bringForward(4);
  await choose('Unschedule Send');
  await pause(8000);
  expect(await sentSubjects()).toEqual(['Re: Lunch']);
  await page.getByTitle('Delete Draft').click();
});

/*
 * Sends a letter to three people of whom the server refuses one, then corrects that address in the
 * composer window that follows and sends again. Progress is read at the server: drafts through a
 * separate login, deliveries from the list of what it has received. Both times the draft must have
 * reached the server before the letter is sent.
 */
import { simpleParser } from 'mailparser';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { letter } from './engine-bed';
import { logIn } from './mail-server/log-in';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 120_000 });

const people = ['cem@example.org', 'dora@example.org', 'emil@example.org'];
/**
 * The first of the three, so people.slice(1) are the two who get the letter at once.
 */
const [mistyped] = people;

let running: ClientWithMail;
beforeAll(async () => {
  running = await startClientWithMail({
    gmail: {},
    fill: (server, email) => void server.deliver(email, letter('Lunch')),
  });
});
// running is still unset if the start has failed, hence the question mark.
afterAll(() => running?.stop());

/** The recipients of the drafts at Gmail, as another mail program finds them. */
async function recipientsOfDrafts(): Promise<string[]> {
  // Polling repeats this login, so the connection is closed in finally, even after a failed fetch.
  const connection = await logIn(running.server);
  try {
    await connection.mailboxOpen('[Gmail]/Drafts');
    const messages = await connection.fetchAll('1:*', { source: true });
    const parsed = await Promise.all(messages.map(({ source }) => simpleParser(source!)));
    // The field can be missing, a single entry or a list. Each draft becomes one string, which is
    // empty if it has no recipients.
    return parsed.map(({ to }) =>
      [to]
        .flat()
        .map(one => one?.text)
        .join(),
    );
  } finally {
    await connection.logout();
  }
}

const composerWindow = (): Promise<Page> =>
  running.client.page(url => (url.searchParams.get('window') ?? '').startsWith('composer-'));

it('keeps the corrected address of somebody who has not got a letter that others have', async () => {
  const { page: main, server } = running;
  const withinUpload = { timeout: 60_000, interval: 500 };
  await main.getByText('Inbox').first().waitFor();
  await main.keyboard.press('Control+n');
  const page = await composerWindow();
  await page.getByPlaceholder('Subject').fill('Choir');
  await page.locator('.to input[role=combobox]').click();
  await page.keyboard.type(people.map(address => `${address},`).join(''));
  await page.locator('[data-slate-editor]').click();
  await page.keyboard.type('See you at eight');
  await expect.poll(recipientsOfDrafts, withinUpload).toEqual([people.join(', ')]);
  server.smtp.refuse({ at: 'recipient', address: mistyped, code: 553 });
  // Listening starts before the keys are pressed, or a quick close could be missed. Waiting for it
  // keeps composerWindow from finding the old window.
  const closed = page.waitForEvent('close');
  await page.keyboard.press('Control+Enter');
  await closed;

  const next = await composerWindow();
  // In the new window, or in one of its own as long as that is out of sight.
  const told = 'We were unable to deliver this message to some';
  const isInWindow = next.getByText(told).waitFor({ timeout: 60_000 });
  // Promise.any takes whichever place shows the message first and ignores a failure of the other,
  // where Promise.race would pass on an early rejection.
  const place = await Promise.any([isInWindow.then(() => next), running.client.dialog(told)]);
  await place.getByRole('button', { name: 'Okay' }).click();
  expect(await next.locator('.token').allInnerTexts()).toEqual([mistyped]);
  // Gmail knows the Message-ID of what the others have got, and would take this for the same.
  await next.locator('.token').dblclick();
  await next.keyboard.press('Control+a');
  await next.keyboard.type('cem@example.com');
  await next.keyboard.press('Enter');
  await expect.poll(recipientsOfDrafts, withinUpload).toEqual(['cem@example.com']);
  await next.keyboard.press('Control+Enter');
  const reached = () => server.received.map(({ to }) => to);
  // The two others must appear once, without a second copy, and the corrected address alone in the
  // second delivery.
  await expect.poll(reached, withinUpload).toEqual([people.slice(1), ['cem@example.com']]);
  await expect.poll(recipientsOfDrafts, withinUpload).toEqual([]);
});

/**
 * A letter in a window of its own: from the command to the field in which it is written, and from "Send" to the notice
 * that still offers to take it back.
 */
import type { Page } from 'playwright-core';
import type {} from '../../app/src/global/app-env';
import { startClientWithMail } from '../client-with-mail';
import { fillMailbox } from '../mailbox/mailbox';
import { median, print } from './figures';

const LETTERS = 8;
/** The next window is kept ready from then on. */
const PAUSE_MS = 4000;

const running = await startClientWithMail({
  fill: (server, email) => fillMailbox(server.mailbox(email), { email, messages: 5000 }),
});
try {
  const { page, client } = running;
  await page.locator('.thread-list .list-item').first().waitFor();
  // The first synchronisation would take part of the time.
  await page.waitForTimeout(30_000);
  const opened: number[] = [];
  const sent: number[] = [];
  while (sent.length < LETTERS) {
    const begin = performance.now();
    await page.evaluate(() => void AppEnv.commands.dispatch('application:new-message'));
    const letter = await client.page(url => url.search.includes('window=composer-'));
    await letter.locator('[data-slate-editor]').waitFor();
    opened.push(performance.now() - begin);

    await letter.locator('.composer-participant-field input').first().fill('ben@example.org,');
    await letter.getByPlaceholder('Subject').fill('Lunch');
    await letter.locator('[data-slate-editor]').fill('At noon?');
    await page.waitForTimeout(1000);
    sent.push(await timeToNotice(page, letter));
    await page.waitForTimeout(PAUSE_MS);
  }
  print('writing: the window of a new letter', { milliseconds: median(opened) });
  print('writing: from "Send" to its notice', { milliseconds: median(sent) });
} finally {
  await running.stop();
}

async function timeToNotice(page: Page, letter: Page): Promise<number> {
  const notice = page.locator('.undo-redo-toast .content');
  await notice.waitFor({ state: 'hidden' });
  const begin = performance.now();
  await letter.keyboard.press('Control+Enter');
  await notice.waitFor();
  return performance.now() - begin;
}

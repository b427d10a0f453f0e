/**
 * From the click or key that opens a conversation to the moment when its first message has its place, and the page's
 * work after a message with many addresses has been opened.
 */
import type { Page } from 'playwright-core';
import type {} from '../../app/src/global/app-env';
import { startClientWithMail } from '../client-with-mail';
import { letter } from '../engine-bed';
import { fillMailbox } from '../mailbox/mailbox';
import { median, print } from './figures';
import { workOfPage } from './page-work';

const CONVERSATIONS = 20;

/** As mailing lists send them once a week. */
const digest = Array.from(
  { length: 900 },
  (_, index) =>
    `Writer ${index} <writer.${index}@lists.example.org> asks about the garden, and what to plant`,
).join('\r\n');

const running = await startClientWithMail({
  async fill(server, email) {
    await fillMailbox(server.mailbox(email), { email, messages: 500 });
    server.deliver(
      email,
      letter('Weekly digest', { headers: [`Date: ${new Date().toUTCString()}`], text: digest }),
    );
  },
});
try {
  const { page } = running;
  await page.setViewportSize({ width: 1280, height: 800 });
  const rows = page.locator('.thread-list .subject');
  await rows.first().waitFor();
  await page.evaluate(() => AppEnv.commands.dispatch('navigation:split-mode-off'));
  // The first synchronisation would take part of the time.
  await page.waitForTimeout(20_000);

  // The first of all takes longer.
  await rows.nth(1).click();
  await page.waitForTimeout(2000);
  // Only time in which the page is busy counts, so the pause inside adds nothing by itself. It
  // lets work that follows the click late still fall into the figure.
  const { work } = await workOfPage(page, async () => {
    await rows.filter({ hasText: 'Weekly digest' }).first().click();
    await page.waitForTimeout(2000);
  });
  print('reading: work for a digest with 900 addresses', { milliseconds: work });

  const times: number[] = [];
  // Holds subjects, not rows: a second conversation with a subject already seen is passed over
  // too. The digest was opened above.
  const opened = new Set(['Weekly digest']);
  while (times.length < CONVERSATIONS) {
    const subject = (await rows.allTextContents()).find(text => !opened.has(text))!;
    opened.add(subject);
    // Several rows can contain the same text, and Playwright refuses to click a locator that
    // matches more than one.
    const row = rows.filter({ hasText: subject }).first();
    // Scrolls before the clock starts, or the click would do it within the measured time.
    await row.scrollIntoViewIfNeeded();
    times.push(await timeToOpen(page, 'mousedown', () => row.click()));
    await page.waitForTimeout(300);
  }
  print('reading: a conversation opens', { milliseconds: median(times) });

  const nextTimes: number[] = [];
  while (nextTimes.length < CONVERSATIONS) {
    nextTimes.push(await timeToOpen(page, 'keydown', () => page.keyboard.press('[')));
    await page.waitForTimeout(300);
  }
  print('reading: the next one opens when one is archived', { milliseconds: median(nextTimes) });
} finally {
  await running.stop();
}

/**
 * Sets up the watch in the page, then acts, then waits for the watch to end. Both times come from
 * the page's own clock, so the way between the two programs is not counted.
 */
async function timeToOpen(
  page: Page,
  event: 'mousedown' | 'keydown',
  open: () => Promise<void>,
): Promise<number> {
  // Awaited, or a key could come before the page listens.
  const watch = await page.evaluateHandle(
    ([selector, name]) => {
      let start = 0;
      addEventListener(name, () => (start = performance.now()), { capture: true, once: true });
      // Frames already there belong to the conversation shown before. Only a new iframe element
      // ends the wait.
      const former = new Set(document.querySelectorAll(selector));
      const opened = new Promise<number>(resolve => {
        const looking = setInterval(() => {
          for (const frame of document.querySelectorAll<HTMLElement>(selector)) {
            // Without an inline height parseFloat gives NaN, which is not above 0 either, so such
            // a frame is passed over until it has one, such as 240px. A start of 0 means that the
            // event has not come yet.
            if (!start || former.has(frame) || !(parseFloat(frame.style.height) > 0)) continue;
            clearInterval(looking);
            resolve(performance.now() - start);
          }
        }, 1);
      });
      // Wrapped in an object because Playwright waits for a promise that is returned bare: it
      // would wait here for a frame that only open() brings.
      return { opened };
    },
    ['.message-iframe-container iframe', event] as const,
  );
  await open();
  return watch.evaluate(({ opened }) => opened);
}

/** From the click on a conversation to the moment when its first message has its place. */
import type { Page } from 'playwright-core';
import type {} from '../../app/src/global/app-env';
import { startClientWithMail } from '../client-with-mail';
import { fillMailbox } from '../mailbox/mailbox';

const CONVERSATIONS = 20;

const running = await startClientWithMail({
  fill: (server, email) => fillMailbox(server.mailbox(email), { email, messages: 500 }),
});
try {
  const { page } = running;
  await page.setViewportSize({ width: 1280, height: 800 });
  const rows = page.locator('.thread-list .subject');
  await rows.first().waitFor();
  await page.evaluate(() => AppEnv.commands.dispatch('navigation:split-mode-off'));
  // The first synchronisation would take part of the time.
  await page.waitForTimeout(20_000);

  const times: number[] = [];
  const opened = new Set<string>();
  while (times.length < CONVERSATIONS) {
    const subject = (await rows.allTextContents()).find(text => !opened.has(text))!;
    opened.add(subject);
    const row = rows.filter({ hasText: subject }).first();
    await row.scrollIntoViewIfNeeded();
    times.push(await timeToOpen(page, () => row.click()));
    await page.waitForTimeout(300);
  }
  const milliseconds = Math.round(times.toSorted((a, b) => a - b)[CONVERSATIONS / 2]!);
  console.log(JSON.stringify({ name: 'reading: a conversation opens', milliseconds }));
} finally {
  await running.stop();
}

async function timeToOpen(page: Page, click: () => Promise<void>): Promise<number> {
  const opened = page.evaluate(
    selector =>
      new Promise<number>(resolve => {
        let start = 0;
        addEventListener('mousedown', () => (start = performance.now()), {
          capture: true,
          once: true,
        });
        const former = new Set(document.querySelectorAll(selector));
        const looking = setInterval(() => {
          for (const frame of document.querySelectorAll<HTMLElement>(selector)) {
            if (!start || former.has(frame) || !(parseFloat(frame.style.height) > 0)) continue;
            clearInterval(looking);
            resolve(performance.now() - start);
          }
        }, 1);
      }),
    '.message-iframe-container iframe',
  );
  await click();
  return opened;
}

/** Searching a conversation of 200 messages, one of which has 3,000 paragraphs. */
import type { Page } from 'playwright-core';
import type {} from '../../app/src/global/app-env';
import { startClientWithMail } from '../client-with-mail';
import { compose } from '../mailbox/mime';
import type { Person } from '../mailbox/people';
import { median, print } from './figures';

const MESSAGES = 200;
const PARAGRAPHS = 3000;

const ann: Person = { name: 'Ann', email: 'ann@example.org', language: 'en', program: 'webmail' };

const running = await startClientWithMail({
  fill(server, email) {
    for (let index = 0; index < MESSAGES; index += 1) {
      // Message 100, in the middle of the conversation, is the long one. The others have 12
      // paragraphs each.
      const isLong = index === MESSAGES / 2;
      // The numbers start at 0 in each message, which decides what the terms below find: "apples"
      // is in all 5,388 paragraphs, "7 ripe" in 499 of them (one in each short message, 300 in the
      // long one), "2999" only in the last paragraph of the long one.
      const text = (_: unknown, number: number) => `<p>${number} ripe <b>apples</b> a day.</p>`;
      // Each message after the first refers to message 0 and repeats its subject, which makes them
      // one conversation. They are a minute apart, the last one a minute old.
      const message = compose({
        from: ann,
        to: [{ ...ann, email }],
        subject: index === 0 ? 'Harvest' : 'Re: Harvest',
        messageId: `${index}@example.org`,
        references: index === 0 ? [] : ['0@example.org'],
        date: new Date(Date.now() - 60_000 * (MESSAGES - index)),
        html: Array.from({ length: isLong ? PARAGRAPHS : 12 }, text).join(''),
      });
      server.deliver(email, message, undefined, { flags: ['\\Seen'] });
    }
  },
});
try {
  const { page } = running;
  await page.setViewportSize({ width: 1280, height: 800 });
  // The first synchronisation would take part of the time.
  await page.waitForTimeout(10_000);
  await page.getByText('Harvest', { exact: true }).first().click();
  const frames = page.locator('.message-iframe-container iframe');
  await frames.first().waitFor();
  await page.keyboard.press('Control+f');

  const letters: number[] = [];
  // Typing goes on only while there are fewer frames than messages, so each letter competes with
  // the opening of messages.
  while ((await frames.count()) < MESSAGES) {
    letters.push(await timeUntilNextFrame(page, 'x'));
    await page.waitForTimeout(500);
  }
  print('finding: a letter shows while messages open', { milliseconds: median(letters) });

  for (const term of ['7 ripe', 'apples', '2999']) {
    print(`finding: "${term}" is counted`, { milliseconds: await timeToCount(page, term) });
    await page.waitForTimeout(2000);
  }
  const steps: number[] = [];
  // Replaces the last term, so that Enter has thousands of matches to step through.
  await page.getByPlaceholder('Find in thread').fill('apples');
  await page.waitForTimeout(2000);
  while (steps.length < 20) steps.push(await timeUntilNextFrame(page, 'Enter'));
  print('finding: on to the next match', { milliseconds: median(steps) });
} finally {
  await running.stop();
}

/** From the key to the end of the drawing that follows. */
async function timeUntilNextFrame(page: Page, key: string): Promise<number> {
  // The braces matter: if the function returned the promise, `evaluate` would wait for a key that
  // is pressed only after it. The promise stays on the window until the last line fetches it.
  await page.evaluate(() => {
    (window as any).drawn = new Promise(resolve =>
      addEventListener(
        'keydown',
        () => {
          // The listener is on the window and in the capture phase, so the clock starts before
          // handlers further down in the page do their work.
          const start = performance.now();
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)));
        },
        { capture: true, once: true },
      ),
    );
  });
  await page.keyboard.press(key);
  return page.evaluate(() => (window as any).drawn);
}

/** Until the number no longer changes. */
async function timeToCount(page: Page, term: string): Promise<number> {
  // Not awaited here, because the promise needs the input that `fill` causes below.
  const counted = page.evaluate(
    () =>
      new Promise<number>(resolve => {
        let [start, last] = [0, 0];
        // Each change of the counter overwrites the time, so the last one within the three seconds
        // remains. Changes after 50 and 400 ms give 400.
        const count = new MutationObserver(() => (last = performance.now()));
        const options = { childList: true, characterData: true, subtree: true };
        // The counter has to be on the page already, so the search must be open before this is
        // called.
        count.observe(document.querySelector('.find-progress')!, options);
        addEventListener(
          'input',
          () => {
            start = performance.now();
            setTimeout(() => resolve(last - start), 3000);
          },
          { capture: true, once: true },
        );
      }),
  );
  await page.getByPlaceholder('Find in thread').fill(term);
  return counted;
}

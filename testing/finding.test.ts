/*
 * Searches a conversation for "plum" in the running client and compares the marks and the counter
 * with what its letters say. One client and one page serve all tests; before each, the search is
 * opened anew from within the last message and has to stand at "1 of 5". The order of the tests
 * matters: the second delivers a fourth letter with one more match, after which that count would
 * no longer hold.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import type {} from '../app/src/global/app-env';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { compose } from './mailbox/mime';
import type { Person } from './mailbox/people';

// For the tests alone; beforeAll brings its own limit of 120 seconds.
vi.setConfig({ testTimeout: 60_000 });

const ann: Person = {
  name: 'Ann Lee',
  email: 'ann@example.org',
  language: 'en',
  program: 'webmail',
};
const nora: Person = { ...ann, name: 'Nora Lind', email: 'nora@example.org' };

let running: ClientWithMail;
let page: Page;

function letter(id: string, subject: string, html: string, minutesAgo: number): Buffer {
  // Every letter refers to plums-1, even that one itself, which gives them a thread in common. The
  // age in minutes sets their order.
  return compose({
    ...{ from: ann, to: [nora], subject, html, messageId: `${id}@example.org` },
    references: ['plums-1@example.org'],
    date: new Date(Date.now() - 60_000 * minutesAgo),
  });
}

beforeAll(async () => {
  running = await startClientWithMail({
    fill(server, email) {
      const deliver = (message: Buffer) =>
        server.deliver(email, message, undefined, { flags: ['\\Seen'] });
      // The word is split by the end of the bold element, so it yields two marks. With the subject
      // and the two in the address of plums-3 that makes five.
      deliver(letter('plums-1', 'Plums', '<p>Have a <b>pl</b>um.</p>', 50));
      // Long and without a match in its body, it pushes the last match far from the first.
      deliver(letter('plums-2', 'Re: Plums', `<p>Two</p>${'<p>and more</p>'.repeat(80)}`, 40));
      deliver(
        letter(
          'plums-3',
          'Re: Plums',
          '<p>See https://plums.example/plums today</p><br>On Monday, Ann wrote:<blockquote>Plum!</blockquote>',
          30,
        ),
      );
    },
  });
  page = running.page;
  await page.getByText('Plums', { exact: true }).first().click({ timeout: 30_000 });
  await page.locator('.message-item-wrap').nth(2).waitFor();
}, 120_000);
afterAll(() => running?.stop());
beforeEach(async () => {
  // From within a message, where Chromium would open a search of its own.
  await lastMessage().getByText('See').click();
  await page.keyboard.press('Control+f');
  await page.keyboard.type('plum');
  // The first match scrolls into sight, and would move away what is about to be clicked.
  await expect.poll(progress, { timeout: 30_000 }).toBe('1 of 5');
});

/**
 * A function, since page gets its value only in beforeAll.
 */
const lastMessage = () => page.frameLocator('.message-iframe-container iframe').last();
const progress = () => page.locator('.find-progress').innerText();

/** Of the whole conversation, in reading order, with a star at the current one. */
const marks = () =>
  page.evaluate(() => {
    // Each message has a document of its own, which a query on the outer one does not reach.
    const frames = [...document.querySelectorAll<HTMLIFrameElement>('.message-list iframe')];
    return [document, ...frames.map(frame => frame.contentDocument!)].flatMap(shown =>
      Array.from(
        shown.querySelectorAll('search-match, .search-match'),
        ({ textContent, classList }) =>
          textContent + (classList.contains('current-match') ? '*' : ''),
      ),
    );
  });

it('marks all that the conversation says, walks through it, and leaves no mark behind', async () => {
  // "pl" and "um" count each, for they lie in different elements.
  await expect.poll(marks).toEqual(['Plum*', 'pl', 'um', 'plum', 'plum']);
  // The two marks inside the link must change neither its target nor its text.
  const link = lastMessage().locator('a[href="https://plums.example/plums"]');
  expect(await link.innerText()).toBe('https://plums.example/plums');

  // Backwards from the first match, which wraps around to the last.
  await page.keyboard.press('Shift+Enter');
  await expect.poll(progress).toBe('5 of 5');
  await expect.poll(marks).toEqual(['Plum', 'pl', 'um', 'plum', 'plum*']);
  const height = await page.evaluate(() => innerHeight);
  const isInSight = async () => {
    // Playwright measures from the main frame's viewport even for an element within an iframe, so
    // y can be compared with the height of the window.
    const { y } = (await lastMessage().locator('.current-match').boundingBox())!;
    return y > 0 && y < height;
  };
  await expect.poll(isInSight).toBe(true);

  await page.keyboard.press('Escape');
  await expect.poll(marks).toEqual([]);
});

it('goes on when the conversation changes, and ends with it', async () => {
  // Unfolds the quotation of plums-3, whose "Plum!" becomes the sixth match while the first stays
  // current.
  await page.locator('.quoted-text-control').click();
  await expect.poll(marks).toEqual(['Plum*', 'pl', 'um', 'plum', 'plum', 'Plum']);
  await expect.poll(progress).toBe('1 of 6');

  const { server, email } = running;
  server.deliver(email, letter('plums-4', 'Re: Plums', '<p>A plum a day</p>', 1));
  await expect.poll(progress, { timeout: 30_000 }).toBe('1 of 7');

  await page.evaluate(() => AppEnv.commands.dispatch('core:pop-sheet'));
  await page.getByText('Plums', { exact: true }).first().click();
  // Waits for the fourth message, so that the count of zero is not taken before the conversation
  // is open again.
  await page.locator('.message-item-wrap').nth(3).waitFor();
  await expect.poll(() => page.locator('.find-in-thread.enabled').count()).toBe(0);
});

/**
 * Searches a mailbox with 100,000 conversations in a real window: from the Enter key to the first
 * results on the screen, and on to the last one.
 */
import type { Page } from 'playwright-core';
import { makeClientBed } from '../client-bed';
import { fillInbox } from '../mailbox/filled-inbox';
import { WORDS, fillSearchRows } from '../mailbox/searchable-texts';
import { median, print } from './figures';

const CONVERSATIONS = 100_000;
const MOST_RESULTS = 1000;
const RUNS = 9;

const bed = await makeClientBed();
fillInbox(bed.configDir, CONVERSATIONS);
fillSearchRows(bed.configDir, CONVERSATIONS);

const client = await bed.start();
try {
  const page = await client.window('default');
  await page.locator('.thread-list .list-item').first().waitFor();
  // What the window does after its start is no part of a search.
  await page.waitForTimeout(5000);
  print('search: the first one, for a word in a tenth of the mail', {
    milliseconds: await search(page, 'invoice'),
  });
  for (const word of ['invoice', 'meeting'] as const) {
    const times: number[] = [];
    for (let run = 0; run < RUNS; run++) times.push(await search(page, word));
    print(`search: a word in one of ${WORDS[word]} conversations`, { milliseconds: median(times) });
  }
  print('search: from the first result to the last of 1000', {
    milliseconds: await goToLast(page, 'invoice'),
  });
} finally {
  await bed.remove();
}

/** Clears the search before, and waits until the window is idle again. */
async function search(page: Page, word: keyof typeof WORDS): Promise<number> {
  const field = page.getByRole('searchbox');
  await field.click();
  await page.keyboard.press('Escape');
  await page.locator(rowOf(1, 'meeting')).waitFor();
  await field.click();
  await page.keyboard.type(word, { delay: 50 });
  await page.waitForTimeout(1000);
  // The newest conversation has neither word, so the list is another one when it is gone.
  return page.evaluate(
    async ([first, other]) => {
      const begin = performance.now();
      const enter = { key: 'Enter', bubbles: true, cancelable: true };
      document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', enter));
      while (!document.querySelector(first!) || document.querySelector(other!)) {
        await new Promise(requestAnimationFrame);
      }
      return performance.now() - begin;
    },
    [rowOf(1, word), `[data-item-id="thread${CONVERSATIONS - 1}"]`],
  );
}

async function goToLast(page: Page, word: keyof typeof WORDS): Promise<number> {
  await search(page, word);
  return page.evaluate(
    async last => {
      const begin = performance.now();
      const viewport = document.querySelector('.thread-list .scroll-region-content')!;
      while (!viewport.querySelector(last)) {
        viewport.scrollTop = viewport.scrollHeight;
        await new Promise(requestAnimationFrame);
      }
      return performance.now() - begin;
    },
    rowOf(MOST_RESULTS, word),
  );
}

/** Finds a result in the page. Newer conversations have higher numbers. */
function rowOf(place: number, word: keyof typeof WORDS): string {
  return `[data-item-id="thread${CONVERSATIONS - place * WORDS[word]}"]`;
}

/**
 * Searches a mailbox with 100,000 conversations in a real window: from the Enter key to the first
 * results on the screen, and on to the last one.
 */
import type { Page } from 'playwright-core';
import { WORDS } from '../mailbox/searchable-texts';
import { median, print } from './figures';
import { rowOf, timeSearch, type Word } from './search-field';
import { measureInSearchableMailbox } from './searchable-mailbox';

const MOST_RESULTS = 1000;
const RUNS = 9;

await measureInSearchableMailbox({}, async page => {
  print('search: the first one, for a word in a tenth of the mail', {
    milliseconds: await timeSearch(page, 'invoice'),
  });
  for (const word of ['invoice', 'meeting'] as const) {
    const times: number[] = [];
    // One after the other, since all searches share the one field and each clears the search
    // before it.
    for (let run = 0; run < RUNS; run++) times.push(await timeSearch(page, word));
    print(`search: a word in one of ${WORDS[word]} conversations`, { milliseconds: median(times) });
  }
  print('search: from the first result to the last of 1000', {
    milliseconds: await goToLast(page, 'invoice'),
  });
});

/**
 * The search itself is over before the clock starts. The list must hold at least MOST_RESULTS
 * results, as the loop ends only when that row is there.
 */
async function goToLast(page: Page, word: Word): Promise<number> {
  await timeSearch(page, word);
  return page.evaluate(
    async last => {
      const begin = performance.now();
      const viewport = document.querySelector('.thread-list .scroll-region-content')!;
      while (!viewport.querySelector(last)) {
        // The browser stops at the present end of the list. Repeated in each frame, because the
        // end moves on when more rows have been added. For a word in every tenth conversation, the
        // last row is thread90000.
        viewport.scrollTop = viewport.scrollHeight;
        await new Promise(requestAnimationFrame);
      }
      return performance.now() - begin;
    },
    rowOf(MOST_RESULTS, word),
  );
}

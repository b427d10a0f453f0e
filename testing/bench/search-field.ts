import type { Page } from 'playwright-core';
import { WORDS } from '../mailbox/searchable-texts';
import { CONVERSATIONS } from './searchable-mailbox';

export type Word = keyof typeof WORDS;

/**
 * Milliseconds from the Enter key to the first results on the screen. Clears the search before, and waits
 * until the window is idle again.
 */
export async function timeSearch(page: Page, word: Word): Promise<number> {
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

/** Finds a result in the page. Newer conversations have higher numbers. */
export function rowOf(place: number, word: Word): string {
  return `[data-item-id="thread${CONVERSATIONS - place * WORDS[word]}"]`;
}

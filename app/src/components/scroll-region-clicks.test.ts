/*
 * Checks in a real page that a click right after a wheel turn reaches the field now under the
 * resting pointer. An observer records the `wheeled` class in the page title, the test turns the
 * wheel until the title says so, then presses and types to see which field took the key.
 */
import { expect, it } from 'vitest';
import { openThemedPage } from '../../../testing/style-page';
import type * as ScrollingPage from '../../../testing/pages/scrolling';

declare const tested: typeof ScrollingPage;

it('takes a click right after the wheel, where the pointer has not moved', async () => {
  const { page, useTheme, close } = await openThemedPage('testing/pages/scrolling.tsx');
  try {
    await useTheme('ui-light');
    await page.evaluate(() => tested.show());
    await page.getByLabel('Field 0', { exact: true }).hover();
    // No moment passes in which the list could come to rest.
    await page.evaluate(() => {
      const region = document.querySelector('.scroll-region')!;
      new MutationObserver(() => {
        if (region.matches('.wheeled')) document.title = 'wheeled';
      }).observe(region, { attributes: true });
    });
    const wheel = async () => {
      await page.mouse.wheel(0, 80);
      return page.title();
    };
    await expect.poll(wheel, { timeout: 30_000 }).toBe('wheeled');
    await page.mouse.down();
    await page.mouse.up();
    await page.keyboard.type('a');
    const [number] = await page.evaluate(() => tested.clicked);
    // Field 0 was under the pointer at first, so a higher number proves that the list had moved.
    expect(number).toBeGreaterThan(0);
    expect(await page.getByLabel(`Field ${number}`, { exact: true }).inputValue()).toBe('a');
  } finally {
    await close();
  }
});

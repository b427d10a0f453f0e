import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type {} from '../app/src/global/app-env';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { letter } from './engine-bed';

vi.setConfig({ testTimeout: 60_000 });

let running: ClientWithMail;
let page: Page;

beforeAll(async () => {
  running = await startClientWithMail({
    fill: (server, email) => server.deliver(email, letter('Hello')),
    seenTips: [],
  });
  page = running.page;
}, 120_000);
afterAll(() => running?.stop());

const dot = () => page.locator('.tutorial-tip.visible');
const tip = () => page.locator('.tutorial-tip-contents');
const search = () => page.locator('.thread-search-bar [role=searchbox]');
const seen = () => page.evaluate(() => AppEnv.config.get('core.tutorial.seen'));

it('explains a control until it is understood', async () => {
  await dot().waitFor();
  expect(await dot().count()).toBe(1);

  // The buttons for selected mail come in its place, and must not be taken for it.
  const isUncovered = () =>
    dot().evaluate((element: HTMLElement) => {
      element.style.pointerEvents = 'auto';
      const { x, y } = element.getBoundingClientRect();
      const isOnTop = document.elementFromPoint(x + 6, y + 6) === element;
      element.style.pointerEvents = '';
      return isOnTop;
    });
  expect(await isUncovered()).toBe(true);
  await page.locator('.thread-list .checkmark').first().click();
  await expect.poll(isUncovered).toBe(false);
  await page.getByText('Clear Selection').click();
  await expect.poll(isUncovered).toBe(true);

  const toolbar = page.locator('.sheet-toolbar');
  await toolbar.evaluate(element => (element.style.display = 'none'));
  await page.evaluate(() => window.dispatchEvent(new Event('resize')));
  await expect.poll(() => dot().count()).toBe(0);
  await toolbar.evaluate(element => (element.style.display = ''));
  await dot().waitFor();

  // A control that comes to the pointer, as below a growing text, takes no focus from anybody.
  const bar = page.locator('.thread-search-bar');
  const { x, y, width, height } = (await bar.boundingBox())!;
  await page.mouse.move(x + width + 15, y + height / 2);
  await bar.evaluate(element => (element.style.transform = 'translateX(40px)'));
  await expect.poll(() => bar.evaluate(element => element.matches(':hover'))).toBe(true);
  expect(await tip().count()).toBe(0);
  await bar.evaluate(element => (element.style.transform = ''));

  // Nor does it take the place of a form in which somebody writes.
  const form = await page.evaluateHandle(() => {
    const element = document.createElement('div');
    element.className = 'fixed-popover';
    element.innerHTML = '<div data-unsaved></div>';
    document.body.append(element);
    return element;
  });
  await search().hover();
  await page.locator('.thread-list').hover();
  expect(await page.getByText('Discard your changes?').count()).toBe(0);
  await form.evaluate(element => element.remove());

  await search().hover();
  await tip().getByText('Search with ease').waitFor();

  // The control can be used now, though nothing has been understood.
  await page.keyboard.press('Escape');
  await expect.poll(() => tip().count()).toBe(0);
  await search().click();
  expect(await tip().count()).toBe(0);
  expect(await seen()).toEqual([]);

  await page.locator('.thread-list').hover();
  await search().hover();
  await tip().waitFor();
  // Most people go on to use the control. What they type must not be taken for shortcuts.
  await search().click();
  await page.keyboard.type('receipt');
  expect(await search().textContent()).toContain('receipt');
  expect(await tip().count()).toBe(0);
  await page.keyboard.press('Escape');

  await page.locator('.thread-list').hover();
  await search().hover();
  await page.getByRole('button', { name: 'Got it!' }).click();
  await expect.poll(() => dot().count()).toBe(0);
  expect(await seen()).toEqual(['ThreadSearchBar']);
});

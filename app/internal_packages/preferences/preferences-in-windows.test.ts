import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { makeClientBed, type ClientBed } from '../../../testing/client-bed';
import type {} from '../../src/global/app-env';

vi.setConfig({ testTimeout: 60_000 });

let bed: ClientBed;
let page: Page;

beforeAll(async () => {
  bed = await makeClientBed();
  page = await (await bed.start()).window('default');
  page.setDefaultTimeout(20_000);
  await page.locator('.thread-list').waitFor();
});
afterAll(() => bed?.remove());

const sheet = () => page.locator('.preferences-wrap');
const selectedTab = () => page.getByRole('tab', { selected: true });
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/** What the focus is on, as a screen reader says it. */
const focused = () =>
  page.evaluate(() => {
    const element = document.activeElement as HTMLInputElement;
    return element.ariaLabel ?? element.labels?.[0]?.textContent ?? element.className;
  });

it('opens by key on the first control, and closes with Escape from wherever the focus is', async () => {
  await press('Control+,');
  await sheet().waitFor();
  await expect.poll(focused).toBe('When reading messages, mark as read:');
  await press('Escape');
  await sheet().waitFor({ state: 'detached' });

  await press('Control+,', 'Tab');
  await expect.poll(focused).toBe('Automatically load images in viewed messages');
  await press('Space', 'Escape');
  await sheet().waitFor({ state: 'detached' });
  expect(await page.evaluate(() => AppEnv.config.get('core.reading.autoloadImages'))).toBe(true);
});

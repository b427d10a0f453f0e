import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { Client } from '../../../testing/client';
import { makeClientBed, type ClientBed } from '../../../testing/client-bed';

vi.setConfig({ testTimeout: 60_000 });

let bed: ClientBed;
let client: Client;
let page: Page;

async function start() {
  client = await bed.start();
  page = await client.window('default');
  page.setDefaultTimeout(20_000);
  await page.locator('.thread-list').waitFor();
}

beforeAll(async () => {
  bed = await makeClientBed({ theme: 'ui-light' });
  await start();
});
afterAll(() => bed?.remove());

const title = (name: string) => page.getByRole('menubar').getByText(name, { exact: true });
const openTitles = () => page.locator('.menu-title[aria-expanded=true]').allInnerTexts();
const itemsInMenus = () => page.locator('quenby-context-menu .row').allInnerTexts();
const choose = (style: string) =>
  page.evaluate(to => AppEnv.config.set('core.workspace.menubarStyle', to), style);

it('leaves open windows the frame that they have, and gives the next ones what was chosen', async () => {
  await choose('default');
  await page.getByRole('button', { name: 'Close window' }).waitFor();
  expect(await page.getByRole('menubar').count()).toBe(0);

  await page.evaluate(() => AppEnv.newWindow({ windowType: 'notes', windowKey: 'notes' }));
  const notes = await client.window('notes');
  await notes.getByRole('menubar').getByText('View').waitFor();
  expect(await notes.getByRole('button', { name: 'Close window' }).count()).toBe(0);
});

it('opens its menus by pointer, and does what is chosen', async () => {
  await client.stop();
  await start();
  await title('File').click();
  await page.locator('quenby-context-menu .row', { hasText: 'Sync New Mail Now' }).waitFor();
  await title('Edit').hover();
  await page.locator('quenby-context-menu .row', { hasText: 'Redo' }).waitFor();
  await page.locator('quenby-context-menu .row', { hasText: 'Preferences' }).click();
  await page.locator('.preferences-wrap').waitFor();
  await page.keyboard.press('Escape');
  expect(await page.getByRole('button', { name: 'Application menu' }).count()).toBe(0);
});

it('comes with Alt when it hides itself, and is led by the arrow keys', async () => {
  await choose('autohide');
  await client.stop();
  await start();
  expect(await title('File').isVisible()).toBe(false);
  for (const key of ['Alt', 'ArrowLeft', 'ArrowLeft', 'ArrowUp']) await page.keyboard.press(key);
  expect(await openTitles()).toEqual(['Window']);
  await page.keyboard.press('Alt');
  await expect.poll(() => title('File').isVisible()).toBe(false);
  await page.keyboard.press('Alt+ArrowDown');
  expect(await itemsInMenus()).toEqual([]);
});

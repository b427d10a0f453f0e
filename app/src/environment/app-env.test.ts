import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { Client } from '../../../testing/client';
import { makeClientBed, type ClientBed } from '../../../testing/client-bed';

vi.setConfig({ testTimeout: 60_000 });

let bed: ClientBed;
let client: Client;
let page: Page;

beforeAll(async () => {
  bed = await makeClientBed();
  await start();
});
afterAll(() => bed.remove());

async function start() {
  client = await bed.start();
  page = await client.window('default');
  await started();
}
const started = () => page.waitForFunction(() => globalThis.AppEnv?.loadTime);
const size = () => page.evaluate(() => AppEnv.getSize());

it('opens the main window in the middle of the screen, and then where it was left', async () => {
  expect(await size()).toEqual({ width: 1280, height: 900 });
  await page.evaluate(() => {
    AppEnv.setWindowDimensions({ x: 40, y: 50, width: 1000, height: 700 });
    AppEnv.storeColumnWidth({ id: 'ThreadList', width: 333 });
  });
  await expect.poll(() => page.evaluate(() => AppEnv.getPosition())).toEqual({ x: 40, y: 50 });
  await page.evaluate(() => AppEnv.quit());
  await client.ended;
  await start();
  await expect.poll(size).toEqual({ width: 1000, height: 700 });
  expect(await page.evaluate(() => AppEnv.getColumnWidth('ThreadList'))).toBe(333);

  // Maximised, it still knows where it goes back to.
  await page.evaluate(() => AppEnv.maximize());
  await expect.poll(() => size().then(({ width }) => width > 1000)).toBe(true);
  await page.evaluate(() => AppEnv.quit());
  await client.ended;
  await start();
  await expect.poll(() => size().then(({ width }) => width > 1000)).toBe(true);
  const { normalBounds } = await page.evaluate(() => window.quenbyHost!.state.window!);
  expect(normalBounds).toMatchObject({ width: 1000, height: 700 });
});

it('lets stores finish their work before the page loads again', async () => {
  await page.evaluate(() => {
    let isSaved = false;
    AppEnv.onBeforeUnload(done => {
      if (isSaved) return true;
      setTimeout(() => {
        isSaved = true;
        localStorage.setItem('draft', 'saved');
        done();
      }, 300);
      return false;
    });
    Object.assign(window, { isOld: true });
    AppEnv.reload();
  });
  await page.waitForFunction(() => !('isOld' in window));
  await started();
  expect(await page.evaluate(() => localStorage.getItem('draft'))).toBe('saved');
});

it('runs the commands of menus where the person works, and its own for the rest', async () => {
  await page.evaluate(() => {
    const field = document.createElement('input');
    document.body.append(field);
    field.value = 'Dear Ann';
    field.focus();
    Object.assign(window, { heard: [] });
    AppEnv.commands.add(document.body, 'multiselect-list:select-all', () =>
      (window as any).heard.push('list'),
    );
  });
  const selected = () => page.evaluate(() => String(getSelection()));
  await page.keyboard.press('Control+a');
  await expect.poll(selected).toBe('Dear Ann');
  await page.evaluate(() => {
    (document.activeElement as HTMLElement).blur();
    AppEnv.commands.dispatch('core:select-all');
  });
  expect(await page.evaluate(() => (window as any).heard)).toEqual(['list']);
});

it('takes keys from the moment in which there is mail to see', async () => {
  await page.addInitScript(() => {
    const press = (_changes: unknown, observer: MutationObserver) => {
      if (!document.querySelector('.thread-list')) return;
      observer.disconnect();
      const comma = { key: ',', keyCode: 188, ctrlKey: true, bubbles: true };
      document.body.dispatchEvent(new KeyboardEvent('keydown', comma));
    };
    new MutationObserver(press).observe(document, { childList: true, subtree: true });
  });
  await page.evaluate(() => AppEnv.reload());
  await page.locator('.preferences-wrap').waitFor();
});

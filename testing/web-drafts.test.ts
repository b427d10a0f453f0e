import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { ServiceBed } from './service-bed';
import { WebBrowser } from './web-client';

// Each begins with a browser that has never seen the client.
vi.setConfig({ testTimeout: 90_000 });

const bed = new ServiceBed({ site: true });
let browser: WebBrowser;
beforeAll(async () => void (browser = await WebBrowser.open(bed.site)));
afterAll(() => browser?.close());

/** Types a text, and leaves no moment for it to be saved. */
async function write(page: Page, text: string): Promise<void> {
  await page.getByText('New Message').first().click();
  // The field for the recipients takes the focus first.
  await page.locator('.composer-inner-wrap :focus').waitFor();
  const editor = page.locator('.composer-inner-wrap [data-slate-editor]');
  // Above the signature.
  await editor.click({ position: { x: 10, y: 10 } });
  await page.keyboard.type(text, { delay: 20 });
  await editor.getByText(text).waitFor();
}

/** The texts of the drafts in the browser's own copy. */
const drafts = (page: Page): Promise<string> =>
  page.evaluate(async () => {
    const sql = 'SELECT value FROM MessageBody JOIN Message USING (id) WHERE draft';
    return JSON.stringify(await (globalThis as any).__quenby?.webDb.all(sql));
  });

it('keeps what is being written when another tab takes over, and when the person signs out', async () => {
  const first = await browser.openPage();
  await browser.signIn(first, bed.ann);
  const second = await browser.openPage();
  await second.getByText('Quenby is open in another tab.').waitFor();
  await write(first, 'Begun in the first tab');
  await second.getByRole('button', { name: 'Use here' }).click();
  await expect.poll(() => drafts(second), { timeout: 30_000 }).toContain('Begun in the first tab');

  await write(second, 'Written before leaving');
  await second.locator('.app-bar-avatar').click();
  await second.getByRole('menuitem', { name: 'Sign Out', exact: true }).click();
  await second.getByRole('button', { name: 'Sign in with Kestova' }).waitFor();
  const files = await second.evaluate(async () => {
    const names = [];
    for await (const name of (await navigator.storage.getDirectory()).keys()) names.push(name);
    return names;
  });
  expect(files).toEqual([]);

  await second.getByRole('button', { name: 'Sign in with Kestova' }).click();
  await second.getByRole('button', { name: 'Continue' }).click();
  await expect.poll(() => drafts(second), { timeout: 30_000 }).toContain('Written before leaving');
});

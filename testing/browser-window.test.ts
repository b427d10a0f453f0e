import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startDisplay, type TestDisplay } from './display';
import { letter } from './engine-bed';
import { dropFiles } from './file-manager';
import { ServiceBed } from './service-bed';
import { WebBrowser } from './web-client';

vi.setConfig({ testTimeout: 60_000, hookTimeout: 120_000 });

const bed = new ServiceBed({ site: true });
let display: TestDisplay;
let browser: WebBrowser;
let page: Page;
let folder: string;
let note: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-files-'));
  note = join(folder, 'note.txt');
  await writeFile(note, 'Two apples');
  bed.mail.deliver(bed.ann.email, letter('Lunch', { text: 'At noon?\r\n'.repeat(40) }));
  display = await startDisplay();
  // As in a window that a person has opened. Only there does the browser act on drops and keys by itself.
  browser = await WebBrowser.open(bed.site, {
    headless: false,
    viewport: null,
    env: { ...process.env, DISPLAY: display.name },
  });
  page = await browser.openPage();
  await browser.signIn(page, bed.ann);
});
afterAll(async () => {
  await browser?.close();
  await display?.stop();
  await rm(folder, { recursive: true, force: true });
});

async function drop(path: string, place: Locator): Promise<boolean> {
  const { x, y, width, height } = (await place.boundingBox())!;
  const [left, top] = await page.evaluate(
    () => [screenX + (outerWidth - innerWidth) / 2, screenY + outerHeight - innerHeight] as const,
  );
  return dropFiles(
    display.name,
    [path],
    [Math.round(left + x + width / 2), Math.round(top + y + height / 2)],
  );
}

it('attaches files that are dragged into a letter, and opens none that falls beside', async () => {
  await page.locator('.thread-list .list-item', { hasText: 'Lunch' }).click();
  const message = page.locator('.message-item-wrap iframe');
  await message.contentFrame().getByText('At noon?').first().waitFor();
  for (const place of [page.locator('.thread-list'), message]) {
    expect(await drop(note, place)).toBe(false);
  }

  await page.keyboard.press('r');
  const editor = page.locator('[data-slate-editor]');
  await editor.waitFor();
  expect(await drop(note, editor)).toBe(true);
  await page.locator('.composer-inner-wrap').getByText('note.txt').waitFor();
  await page.waitForTimeout(1000);
  expect(browser.context.pages().map(each => each.url())).toEqual(['about:blank', `${bed.site}/`]);
});

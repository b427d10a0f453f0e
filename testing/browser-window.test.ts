import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { connectInput, type DesktopInput } from './desktop-input';
import { startDisplay, type TestDisplay } from './display';
import { letter, letterWithFile } from './engine-bed';
import { dropFiles } from './file-manager';
import { ServiceBed } from './service-bed';
import { WebBrowser } from './web-client';

vi.setConfig({ testTimeout: 60_000, hookTimeout: 120_000 });

const bed = new ServiceBed({ site: true });
let display: TestDisplay;
let input: DesktopInput;
let browser: WebBrowser;
let page: Page;
let folder: string;
let note: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-files-'));
  // Macs write the accent as a letter of its own.
  note = join(folder, 'Übersicht.txt'.normalize('NFD'));
  await writeFile(note, 'Two apples');
  bed.mail.deliver(bed.ann.email, letter('Lunch', { text: 'At noon?\r\n'.repeat(40) }));
  const headers = ['MIME-Version: 1.0', 'Content-Type: text/html'];
  bed.mail.deliver(bed.ann.email, letter('Bread', { headers, text: 'Bring <b>two</b> loaves' }));
  bed.mail.deliver(bed.ann.email, letterWithFile('bill.txt', 'Three pears'));
  display = await startDisplay();
  input = await connectInput(display.name);
  // As in a window that a person has opened. Only there does the browser act on drops and keys by itself.
  browser = await WebBrowser.open(bed.site, {
    headless: false,
    viewport: null,
    env: { ...process.env, DISPLAY: display.name },
  });
  // The browser's own questions would take the keys. That for the password goes with the page.
  await browser.context.addInitScript(() => {
    navigator.registerProtocolHandler = () => {};
  });
  page = await browser.openPage();
  await browser.signIn(page, bed.ann);
  await row('Lunch').waitFor();
  await page.close();
  page = await browser.openPage();
});
afterAll(async () => {
  await browser?.close();
  input?.close();
  await display?.stop();
  await rm(folder, { recursive: true, force: true });
});

const row = (subject: string) => page.locator('.thread-list .list-item', { hasText: subject });

/** The middle of it on the screen. */
async function placeOf(element: Locator): Promise<readonly [number, number]> {
  const { x, y, width, height } = (await element.boundingBox())!;
  const [left, top] = await page.evaluate(
    () => [screenX + (outerWidth - innerWidth) / 2, screenY + outerHeight - innerHeight] as const,
  );
  return [Math.round(left + x + width / 2), Math.round(top + y + height / 2)];
}

const drop = async (path: string, place: Locator) =>
  dropFiles(display.name, [path], await placeOf(place));

const click = async (element: Locator) => input.click(...(await placeOf(element)));
async function press(...keys: string[]): Promise<void> {
  for (const key of keys) await input.pressKeys(key);
}

it('attaches files that are dragged into a letter, and opens none that falls beside', async () => {
  await row('Lunch').click();
  const message = page.locator('.message-item-wrap iframe');
  await message.contentFrame().getByText('At noon?').first().waitFor();
  for (const place of [page.locator('.thread-list'), message]) {
    expect(await drop(note, place)).toBe(false);
  }

  await page.keyboard.press('r');
  const editor = page.locator('[data-slate-editor]');
  await editor.waitFor();
  expect(await drop(note, editor)).toBe(true);
  await page.locator('.composer-inner-wrap').getByText('Übersicht.txt').waitFor();
  expect(await drop(folder, editor)).toBe(true);
  await page.getByText('is a directory. Try compressing it').waitFor();
  await page.keyboard.press('Escape');
  await page.waitForTimeout(1000);
  expect(browser.context.pages().map(each => each.url())).toEqual(['about:blank', `${bed.site}/`]);
});

it('hears keys after a click into the text of a mail', async () => {
  await row('Bread').click();
  const message = page.locator('.message-item-wrap iframe');
  const text = message.contentFrame().getByText('loaves');
  await text.waitFor();
  await click(text);
  await expect.poll(() => page.evaluate(() => document.activeElement!.tagName)).toBe('IFRAME');
  await press('Control_L+a', 'Control_L+c');
  const marked = () => text.evaluate(element => element.ownerDocument.getSelection()!.toString());
  await expect.poll(marked).toBe('Bring two loaves');

  // What is about to be printed is taken away at once: the browser's dialog would hold everything up.
  await page.evaluate(() => {
    new MutationObserver(() => {
      const frame = document.querySelector<HTMLIFrameElement>('body > iframe[aria-hidden]');
      if (!frame) return;
      document.body.dataset.printed = frame.contentDocument!.title;
      frame.remove();
    }).observe(document.body, { childList: true });
  });
  await press('Control_L+p');
  await page.locator('[data-printed=Bread]').waitFor();
});

it('saves an attachment once, also for who is used to double clicks', async () => {
  const saved = vi.fn();
  page.on('download', saved);
  await row('bill.txt').click();
  await page.locator('.file-attachment-item').dblclick();
  await page.waitForTimeout(1000);
  expect(saved).toHaveBeenCalledTimes(1);
  expect(browser.context.pages()).toHaveLength(2);
});

it('pastes without formats', async () => {
  await page.getByRole('button', { name: 'New Message' }).click();
  const editor = page.locator('.quenby-composer-overlay [data-slate-editor]');
  await click(editor);
  await page.locator('[data-slate-editor]:focus').waitFor();
  await press('Control_L+v');
  await editor.getByText('loaves').waitFor();
  expect(await editor.locator('strong').allTextContents()).toEqual(['two']);
  await press('Control_L+a', 'Control_L+Shift_L+v');
  await editor.getByText('Bring two loaves').waitFor();
  expect(await editor.locator('strong').count()).toBe(0);
});

it('writes one plain text while Alt is held', async () => {
  const button = page.getByRole('button', { name: 'New Message' });
  await page.getByRole('button', { name: 'Close (draft is saved)' }).click();
  await button.click({ modifiers: ['Alt'] });
  await page.locator('.quenby-composer-overlay textarea').waitFor();
  await page.getByRole('button', { name: 'Close (draft is saved)' }).click();
});

it('leaves to the browser the keys that nothing here hears', async () => {
  await click(page.locator('.column-RootSidebar').getByText('Archive'));
  await row('Bread').waitFor({ state: 'detached' });
  await press('Alt_L+Left');
  await row('Bread').waitFor();

  await page.getByRole('button', { name: 'Tasks' }).click();
  await page.evaluate(() =>
    window.addEventListener('keydown', event => {
      document.body.dataset[`key${event.key}`] = String(event.defaultPrevented);
    }),
  );
  // This is the second tab. The first would get the next key.
  await press('Control_L+2', 'Control_L+f');
  await page.locator('[data-key2=false][data-keyf=false]').waitFor();
  await press('Escape');
  await page.getByRole('button', { name: 'Tasks' }).and(page.locator('.active')).waitFor();
});

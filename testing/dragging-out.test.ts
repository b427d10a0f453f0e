import { readdir, readFile, stat } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { Locator, Page } from 'playwright-core';
import { PNG } from 'pngjs';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { connectToDisplay, type XConnection } from '../host/x11/connection';
import { startClientWithMail, type ClientWithMail } from './client-with-mail';
import { connectInput, type DesktopInput } from './desktop-input';
import { letter } from './engine-bed';
import { readSelection } from './selection';

vi.setConfig({ testTimeout: 60_000, hookTimeout: 120_000 });

const PICTURE = PNG.sync.write(new PNG({ width: 9, height: 9 }));

const patiently = { timeout: 20_000 };

let running: ClientWithMail;
let input: DesktopInput;
let otherProgram: XConnection;

beforeAll(async () => {
  running = await startClientWithMail({
    fill(server, email) {
      const headers = ['MIME-Version: 1.0', 'Content-Type: multipart/mixed; boundary=part'];
      const bill = 'Content-Disposition: attachment; filename="bill 100%.txt"';
      const text = `--part\r\n\r\nHello\r\n--part\r\n${bill}\r\n\r\nTwo apples\r\n--part--`;
      server.deliver(email, letter('Bill', { headers, text }));
      const page = '<img src="cid:dot" width="90" height="90">';
      const dot = [
        ...['Content-Type: image/png; name=dot.png', 'Content-ID: <dot>'],
        ...['Content-Transfer-Encoding: base64', '', PICTURE.toString('base64')],
      ].join('\r\n');
      const shown = `--part\r\nContent-Type: text/html\r\n\r\n${page}\r\n--part\r\n${dot}\r\n--part--`;
      server.deliver(email, letter('Dot', { headers, text: shown }));
      // Whoever was written to is among the contacts.
      const toBen = [`From: ${email}`, 'To: Ben Fox <ben@example.org>'];
      server.deliver(email, letter('Thanks', { headers: toBen }), 'Sent');
    },
  });
  const { DISPLAY } = running.options.env;
  input = await connectInput(DISPLAY!);
  otherProgram = await connectToDisplay(DISPLAY);
});
afterAll(async () => {
  input?.close();
  otherProgram?.close();
  await running?.stop();
});

/** The file that another program gets from a drag: its name and text. */
async function draggedOut(page: Page, element: Locator): Promise<readonly [string, string]> {
  // A drag that begins before its file is there goes without it, as may happen on a busy machine.
  const address = await vi.waitUntil(() => drag(page, element), { timeout: 40_000 });
  const path = fileURLToPath(address.toString().trim());
  // File managers give it to their copy.
  expect((await stat(path)).mode & 0o777).toBe(0o644);
  return [path.split('/').pop()!, await readFile(path, 'utf8')];
}

async function drag(page: Page, element: Locator): Promise<Buffer | null> {
  const { x, y } = (await element.boundingBox())!;
  const [left, top] = await page.evaluate(() => [screenX, screenY] as const);
  const [startX, startY] = [left + Math.round(x) + 30, top + Math.round(y) + 12];
  await input.movePointer(startX, startY);
  await input.press();
  await page.waitForTimeout(500);
  for (let step = 1; step <= 10; step++) await input.movePointer(startX + 3 * step, startY + step);
  await page.waitForTimeout(1000);
  try {
    return await readSelection(otherProgram, 'XdndSelection', 'text/uri-list');
  } finally {
    await input.pressKeys('Escape');
    await input.release();
  }
}

it('gives other programs the file of a message', async () => {
  const { page } = running;
  await page.locator('.thread-list .list-item', { hasText: 'Bill' }).click(patiently);
  const tile = page.locator('.file-attachment-item');
  await tile.waitFor(patiently);
  expect(await draggedOut(page, tile)).toEqual(['bill 100%.txt', 'Two apples']);
});

it('gives other programs a picture in the text of a message', async () => {
  const { page } = running;
  await page.locator('.sheet-toolbar').getByText('Inbox', { exact: true }).click(patiently);
  await page.locator('.thread-list .list-item', { hasText: 'Dot' }).click(patiently);
  const picture = page.frameLocator('iframe').locator('img');
  await picture.waitFor(patiently);
  await expect
    .poll(() => picture.evaluate(image => (image as HTMLImageElement).naturalWidth), patiently)
    .toBeGreaterThan(1);
  expect(await draggedOut(page, picture)).toEqual(['dot.png', PICTURE.toString()]);
});

it('gives other programs a contact as a file', async () => {
  await running.page.evaluate(() =>
    window.quenbyHost!.send('command', 'application:show-contacts'),
  );
  const page = await running.client.window('contacts');
  await page.getByText('Found in Mail').first().click(patiently);
  const contact = page.locator('.contact-list .list-item', { hasText: 'Ben Fox' });
  // Each press may be the beginning of a drag.
  await contact.click(patiently);
  await contact.click(patiently);
  const [name, card] = await draggedOut(page, contact);
  expect(name).toBe('Ben Fox.vcf');
  expect(card).toContain('EMAIL:ben@example.org');
  const temporary = await page.evaluate(() => window.quenbyHost!.boot.paths.temp);
  const written = async () =>
    (await readdir(temporary)).filter(each => each.startsWith('contacts-'));
  await expect.poll(written, patiently).toHaveLength(1);
});

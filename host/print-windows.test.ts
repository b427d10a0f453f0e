/*
 * Prints a small page from a temporary folder through the test host and looks into the PDF that
 * comes out, then checks that a file outside the allowed folders is refused.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startDisplay, type TestDisplay } from '../testing/display';
import { startTestHost, type TestHost } from '../testing/test-host';
import type { HostWindow } from './contract';

let display: TestDisplay;
let test: TestHost;
let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-print-'));
  display = await startDisplay();
  test = await startTestHost(display.name);
  // Gives pages what proves that they are ours.
  await test.open();
});
afterAll(async () => {
  await test.stop();
  await display.stop();
  await rm(folder, { recursive: true });
});

it('hands a page on as PDF when its script asks for that, with what lies beside it', async () => {
  const path = join(folder, 'page.html');
  await writeFile(path, '<!doctype html><p>First</p><script src="more.js"></script>');
  // Adds a second sheet, so the page count below also proves that this neighbouring file was
  // loaded. The function to call appears only after loading, hence the repeated look every 10 ms.
  await writeFile(
    join(folder, 'more.js'),
    `document.body.insertAdjacentHTML('beforeend', '<p style="break-before: page">Second</p>');
    const ask = () => 'printToPDF' in window ? printToPDF('') : setTimeout(ask, 10);
    ask();`,
  );
  test.host.files.allow(folder);
  let pdf = '';
  const save = async (window: HostWindow, render: () => Promise<Uint8Array>) => {
    expect(window.state.isVisible).toBe(true);
    // Latin-1 turns each byte into one character, so binary data can be searched as text.
    pdf = Buffer.from(await render()).toString('latin1');
  };
  test.host.files.print(path, 'The title', save);
  await vi.waitFor(() => expect(pdf).toMatch(/^%PDF-/), 10_000);
  // The word boundary keeps `/Type /Pages`, the page tree, from being counted.
  expect(pdf.match(/\/Type \/Page\b/g)).toHaveLength(2);
});

it('shows no file that is closed to pages', () => {
  expect(() => test.host.files.print('/etc/passwd', '', vi.fn())).toThrow('permission denied');
});

/*
 * Takes the save callback that openPrintWindow hands to the host and presses it three times: with
 * no path chosen, with a good path and with one that cannot be written. The file is written to a
 * real temporary folder, while the dialogs and the page rendering are fakes.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import type { DesktopHost, HostWindow, SavePDF } from '../../../host/contract';
import { openPrintWindow } from './print-window';

it('writes the PDF where the person wants it, and says when that fails', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quenby-pdf-'));
  const messageBox = vi.fn(async () => {});
  let save!: SavePDF;
  let chosen: string | undefined;
  const host = {
    dialogs: { save: async () => chosen, messageBox },
    files: { print: (_path: string, _title: string, given: SavePDF) => (save = given) },
  } as unknown as DesktopHost;
  openPrintWindow(host, '/page.html', { title: 'Print - Lunch', pdfName: 'Lunch.pdf' });
  const render = vi.fn(async () => Buffer.from('%PDF'));
  // Reads save and chosen at the time of the call, so each step below only has to set chosen
  // first.
  const press = () => save({} as HostWindow, render);

  await press();
  expect(render).not.toHaveBeenCalled();

  chosen = join(folder, 'Lunch.pdf');
  await press();
  expect(await readFile(chosen, 'utf8')).toBe('%PDF');
  expect(messageBox).not.toHaveBeenCalled();

  // The folder in between does not exist, so writeFile fails with ENOENT and the message must
  // carry that on.
  chosen = join(folder, 'missing', 'Lunch.pdf');
  await press();
  expect(messageBox.mock.lastCall).toMatchObject([
    { message: 'Save as PDF Failed', detail: expect.stringContaining('ENOENT') },
    {},
  ]);
  await rm(folder, { recursive: true });
});

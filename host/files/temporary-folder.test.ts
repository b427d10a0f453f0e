/*
 * Runs TemporaryFolder on the real file system; only the clock and the user id are faked. Each
 * test makes its own folder, which `afterEach` removes.
 */
import { existsSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, expect, it, vi } from 'vitest';
import { TemporaryFolder } from './temporary-folder';

const original = fileURLToPath(import.meta.url);

let folder: TemporaryFolder;
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder.path, { recursive: true, force: true });
});

it('goes with the program, but not before others have read what was just opened', async () => {
  folder = new TemporaryFolder();
  const copy = await folder.readOnlyCopy(original);
  // Less than a minute after the copy was handed out, so this leaves the files where they are.
  await folder.remove();
  expect(readFileSync(copy, 'utf8')).toBe(readFileSync(original, 'utf8'));
  // 70 seconds on exceeds the 60 that `remove` allows a program to start.
  const later = performance.now() + 70_000;
  vi.spyOn(performance, 'now').mockReturnValue(later);
  await folder.remove();
  expect(existsSync(folder.path)).toBe(false);
});

it('hands out the new version of a file that has changed, and else the same copy', async () => {
  folder = new TemporaryFolder();
  const offer = join(folder.path, 'offer.txt');
  writeFileSync(offer, '120 euros');
  const copy = await folder.readOnlyCopy(offer);
  expect(await folder.readOnlyCopy(offer)).toBe(copy);
  writeFileSync(offer, '150 euros');
  // Two writes in quick succession may get the same time. Copies are told apart by path and time
  // of change, so the test sets a time that surely differs.
  utimesSync(offer, 1, 1);
  const other = await folder.readOnlyCopy(offer);
  expect([copy, other].map(path => readFileSync(path, 'utf8'))).toEqual(['120 euros', '150 euros']);
});

it('is there again for each who asks, unless somebody else has taken its name', async () => {
  folder = new TemporaryFolder();
  rmSync(folder.path, { recursive: true });
  expect(existsSync(await folder.make())).toBe(true);
  // The folder exists again by now, so `make` gets past `mkdir` and fails when it compares the
  // owner.
  vi.spyOn(process, 'getuid').mockReturnValue(4711);
  await expect(folder.make()).rejects.toThrow('belongs to somebody else');
});

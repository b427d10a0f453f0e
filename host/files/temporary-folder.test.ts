import { existsSync, readFileSync, rmSync } from 'node:fs';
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
  await folder.remove();
  expect(readFileSync(copy, 'utf8')).toBe(readFileSync(original, 'utf8'));
  const later = performance.now() + 70_000;
  vi.spyOn(performance, 'now').mockReturnValue(later);
  await folder.remove();
  expect(existsSync(folder.path)).toBe(false);
});

it('is there again for each who asks, unless somebody else has taken its name', async () => {
  folder = new TemporaryFolder();
  rmSync(folder.path, { recursive: true });
  expect(existsSync(await folder.make())).toBe(true);
  vi.spyOn(process, 'getuid').mockReturnValue(4711);
  await expect(folder.make()).rejects.toThrow('belongs to somebody else');
});

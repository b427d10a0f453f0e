/*
 * Checks that the address which `all` gives for a package's script, once its escapes are undone,
 * leads `scriptAt` back to the code in that same folder.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { UserPackages } from './user-packages';

it('offers the code of a package whatever its folder is called', async () => {
  const configDirPath = await mkdtemp(join(tmpdir(), 'quenby-'));
  // A raw `#` or `?` would end the path of an address, and a raw `%` would spoil its decoding.
  const folder = join(configDirPath, 'packages', 'Schöne #1? 100%');
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, 'package.json'), '{}');
  await writeFile(join(folder, 'main.js'), 'exports.isMine = true;');
  const packages = new UserPackages({ configDirPath, devMode: false, safeMode: false });

  const [found] = packages.all();
  const { pathname } = new URL(found!.script, 'http://quenby.localhost');
  expect(await packages.scriptAt(decodeURIComponent(pathname))).toContain('exports.isMine = true;');
  await rm(configDirPath, { recursive: true });
});

/*
 * Runs the search for a browser against a temporary folder that is the whole `PATH`, filled with
 * small executable scripts, so that no browser of the machine can be found. The setup also removes
 * `QUENBY_CHROMIUM`, which each test sets as it needs.
 */
import { chmod, mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { findChromium } from './chromium';
import { installedChromium } from './installed-chromium.mjs';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quenby-browsers-'));
  vi.stubEnv('PATH', folder);
  vi.stubEnv('QUENBY_CHROMIUM', undefined);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});

async function install(name: string, script = 'exec /opt/browser/start "$@"') {
  const path = join(folder, name);
  await writeFile(path, `#!/bin/sh\n${script}\n`);
  await chmod(path, 0o755);
  return path;
}

it('takes the browser that somebody has named, and another once that is gone', async () => {
  const usual = await install('chromium');
  const own = await install('own-browser');
  // The full path has a slash and is taken as it is; the bare name is looked up on `PATH`. Both
  // lead to the same file.
  for (const name of [own, 'own-browser']) {
    vi.stubEnv('QUENBY_CHROMIUM', name);
    expect(installedChromium()).toBe(own);
  }
  await rm(own);
  expect(installedChromium()).toBe(usual);
});

it.each([
  ["Ubuntu's script", () => install('chromium-browser', 'exec /snap/bin/chromium "$@"')],
  [
    'a link to the starter of all snaps',
    async () => symlink(await install('snap'), join(folder, 'chromium')),
  ],
  ['a folder', () => mkdir(join(folder, 'chromium'))],
])('passes over %s', async (_kind, make) => {
  await make();
  vi.stubEnv('QUENBY_CHROMIUM', join(folder, 'chromium'));
  expect(findChromium).toThrow('and not as a snap');
  // A refused candidate does not end the search: `google-chrome-stable`, last in the list of
  // names, is still reached.
  const chrome = await install('google-chrome-stable');
  expect(findChromium()).toBe(chrome);
});

/*
 * Runs each script of package.json in a temporary folder that holds the package manifests and the
 * helper scripts but no installed libraries. An npm found first on the PATH writes down its
 * arguments and fails, and a script passes when it ends with that failure and the call on record
 * is `ci`.
 */
import { spawnSync } from 'node:child_process';
import { chmod, cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { scripts } from '../package.json';

describe('the commands in a fresh copy of the sources', () => {
  let folder: string;
  let path: string;

  beforeAll(async () => {
    folder = await mkdtemp(join(tmpdir(), 'quenby-commands-'));
    const needed = ['package.json', 'package-lock.json', 'scripts', 'host/installed-chromium.mjs'];
    for (const name of needed) {
      await cp(name, join(folder, name), { recursive: true });
    }
    // Tells that it was called, and fails, so that the command goes no further.
    const bin = join(folder, 'bin');
    await mkdir(bin);
    await writeFile(join(bin, 'npm'), '#!/bin/sh\necho "$@" > called\nexit 1\n');
    await chmod(join(bin, 'npm'), 0o755);
    path = [bin, process.env.PATH].join(delimiter);
  });
  afterAll(() => rm(folder, { recursive: true, force: true }));

  it.each(Object.entries(scripts))('npm run %s installs the libraries first', async (_, script) => {
    const called = join(folder, 'called');
    // All scripts share the folder, and a record left by the one before could vouch for a script
    // that never calls npm.
    await rm(called, { force: true });
    const { status } = spawnSync('sh', ['-c', script], {
      cwd: folder,
      env: { ...process.env, PATH: path, DISPLAY: ':0' },
    });
    expect(status).toBe(1);
    expect(await readFile(called, 'utf8')).toBe('ci\n');
  });
});

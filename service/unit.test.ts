import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';

// Containers may do without systemd.
it.skipIf(!existsSync('/usr/bin/systemd-analyze'))('has a unit that systemd takes', async () => {
  const readme = await readFile(new URL('README.md', import.meta.url), 'utf8');
  const [, unit = ''] = /```\n(\[Unit\].*?)```/s.exec(readme) ?? [];
  const folder = await mkdtemp(join(tmpdir(), 'quenby-unit-'));
  const file = join(folder, 'quenby.service');
  await writeFile(
    file,
    unit.replace('=FOLDER', `=${fileURLToPath(new URL('..', import.meta.url))}`),
  );
  const { stderr, status } = spawnSync('systemd-analyze', ['verify', '--man=no', file]);
  await rm(folder, { recursive: true });
  // It only warns of a line that it doesn't know, and passes over it.
  expect(String(stderr)).toBe('');
  expect(status).toBe(0);
});

import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { isLogLongerThan } from './log-size';

const MB = 1_000_000;
const disk = vi.hoisted(() => ({ bavail: 0, bsize: 1 }));
vi.mock('node:fs', async importOriginal => ({
  ...(await importOriginal<object>()),
  statfsSync: () => disk,
}));

it.each([
  ['on a large disk', 500, 30, false],
  ['beyond its limit', 500, 33, true],
  ['when it takes a good part of what is left', 40, 15, true],
  ['when it is short beside that', 40, 5, false],
  ['on a full disk', 0, 3, true],
  ['that is hardly there on a full disk', 0, 1, false],
])('judges a log %s', (_, free, size, isLong) => {
  const folder = mkdtempSync(join(tmpdir(), 'log-size-'));
  const path = join(folder, 'mail.db');
  writeFileSync(`${path}-wal`, '');
  truncateSync(`${path}-wal`, size * MB);
  disk.bavail = free * MB;
  expect(isLogLongerThan(32 * MB, path)).toBe(isLong);
  rmSync(folder, { recursive: true });
});

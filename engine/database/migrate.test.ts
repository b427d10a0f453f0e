import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { MailDatabase } from './mail-database';
import { isMigrated, migrate } from './migrate';

it('does not take a database for ready whose making was cut off', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'migrate-'));
  const database = MailDatabase.open(folder);
  const isReady = () => isMigrated(database);
  const cutOff = vi.spyOn(database.sqlite, 'exec').mockImplementation(() => {
    throw new Error('killed');
  });
  expect(() => migrate(database, () => undefined)).toThrow('killed');
  expect(isReady()).toBe(false);
  cutOff.mockRestore();
  migrate(database, () => undefined);
  expect(isReady()).toBe(true);
  expect(database.all('SELECT id FROM Thread')).toEqual([]);
  database.close();
  await rm(folder, { recursive: true });
});

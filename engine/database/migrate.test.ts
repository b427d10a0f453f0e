import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MailDatabase } from './mail-database';
import { isMigrated, migrate } from './migrate';

let folder: string;
let database: MailDatabase;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'migrate-'));
  database = MailDatabase.open(folder);
});
afterEach(async () => {
  database.close();
  await rm(folder, { recursive: true });
});

it('does not take a database for ready whose making was cut off', () => {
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
});

it('makes a database from before the first release anew', () => {
  migrate(database, () => undefined);
  database.sqlite.exec(`
    INSERT INTO Thread (id, data) VALUES ('old', '{}');
    ALTER TABLE Message RENAME COLUMN date TO formerDate;
    PRAGMA user_version = 6`);
  const other = MailDatabase.open(folder);
  migrate(database, () => undefined);
  expect(isMigrated(other)).toBe(true);
  expect(other.all('SELECT id FROM Thread')).toEqual([]);
  expect(other.all('SELECT date FROM Message')).toEqual([]);
  other.close();
});

it('keeps what another engine has read into a database that both were to make anew', () => {
  migrate(database, () => undefined);
  database.sqlite.pragma('user_version = 6');
  const other = MailDatabase.open(folder);
  const write = database.write.bind(database);
  vi.spyOn(database, 'write').mockImplementationOnce(work => {
    migrate(other, () => undefined);
    other.run(`INSERT INTO Thread (id, data) VALUES ('new', '{}')`);
    return write(work);
  });
  migrate(database, () => undefined);
  expect(database.all('SELECT id FROM Thread')).toEqual([{ id: 'new' }]);
  other.close();
});

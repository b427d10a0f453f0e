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

it('dates conversations of the first version in which nothing was received', () => {
  migrate(database, () => undefined);
  database.sqlite.exec(`
    INSERT INTO Thread (id, data) VALUES ('sent', '{"id":"sent"}'), ('lost', '{"id":"lost"}');
    INSERT INTO Thread (id, data, lastMessageReceivedTimestamp)
      VALUES ('answered', '{"id":"answered","lmrt":9}', 9);
    INSERT INTO ThreadCategory (id, value, unread, inAllMail) VALUES ('sent', 'folder', 0, 1);
    INSERT INTO Message (id, threadId, draft, date, data) VALUES
      ('a', 'sent', 1, 1, '{}'), ('b', 'sent', 0, 2, '{"folder":{"role":"spam"}}'),
      ('c', 'sent', 0, 4, '{}'), ('d', 'sent', 0, 3, '{}'), ('e', 'answered', 0, 5, '{}');
    PRAGMA user_version = 1`);
  migrate(database, () => undefined);
  const query = `SELECT Thread.id, data ->> '$.lmrt' AS json, Thread.lastMessageReceivedTimestamp AS date,
    ThreadCategory.lastMessageReceivedTimestamp AS inFolder
    FROM Thread LEFT JOIN ThreadCategory USING (id) ORDER BY id`;
  expect(database.all(query)).toEqual([
    { id: 'answered', json: 9, date: 9, inFolder: null },
    { id: 'lost', json: null, date: null, inFolder: null },
    { id: 'sent', json: 3, date: 3, inFolder: 3 },
  ]);
});

it('has mail shown anew wherever folders may be labels', () => {
  migrate(database, () => undefined);
  const folders = [
    { accountId: 'gmail', role: 'all', path: '[Gmail]/All Mail' },
    { accountId: 'gmail that hides all mail', role: 'sent', path: '[Google Mail]/Gesendet' },
    { accountId: 'other', role: 'sent', path: 'Gmail/Sent' },
  ];
  for (const { accountId, ...data } of folders) {
    const insert = 'INSERT INTO Folder (id, accountId, data) VALUES (?, ?, ?)';
    database.run(insert, accountId, accountId, JSON.stringify(data));
    database.run(`INSERT INTO EngineFolder VALUES (?, ?, 1, 1, 1, '1', 1)`, accountId, accountId);
  }
  database.sqlite.pragma('user_version = 4');
  migrate(database, () => undefined);
  expect(database.all('SELECT id FROM EngineOutdatedFolder ORDER BY id')).toEqual([
    { id: 'gmail' },
    { id: 'gmail that hides all mail' },
  ]);
});

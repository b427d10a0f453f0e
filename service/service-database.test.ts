import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, it } from 'vitest';
import { DataFolder } from './data-folder';
import { DevicePasswords } from './gateway/device-passwords';
import { Sessions } from './people/sessions';
import { ServiceDatabase } from './service-database';

it('goes on with a database from before sessions had anything of their own', () => {
  const folder = new DataFolder(mkdtempSync(join(tmpdir(), 'quenby-service-')));
  const old = new Sqlite(folder.database);
  old.exec(`
    CREATE TABLE Person (id TEXT PRIMARY KEY, emailAddress, firstName, lastName, password);
    CREATE TABLE Session (id TEXT PRIMARY KEY, personId TEXT NOT NULL, client, createdAt, usedAt);
    CREATE TABLE PushSubscription (endpoint TEXT PRIMARY KEY, personId TEXT NOT NULL, keys TEXT);
    CREATE TABLE DevicePassword (id TEXT PRIMARY KEY, personId, mailboxId, label, usedAt);
    INSERT INTO Session VALUES ('telephone', 'ann', 'web', 1, 1), ('tablet', 'ann', 'web', 1, 1);
    INSERT INTO PushSubscription VALUES ('a', 'ann', ''), ('b', 'ben', '');
    INSERT INTO DevicePassword VALUES ('p', 'ann', 'm', 'Quenby on desk', 1);
  `);
  old.close();
  for (const start of [1, 2]) {
    const database = ServiceDatabase.open(folder);
    // Nobody knows which browser it was.
    if (start === 2) new Sessions(database).end('telephone');
    const told = database.all('SELECT endpoint FROM PushSubscription');
    expect(told).toHaveLength(start === 1 ? 2 : 1);
    expect(new DevicePasswords(database).ofPerson('ann')).toMatchObject([{ sessionId: null }]);
    database.close();
  }
  rmSync(folder.path, { recursive: true });
});

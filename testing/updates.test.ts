import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { afterEach, expect, it } from 'vitest';
import { MailDatabase } from '../engine/database/mail-database';
import { migrate } from '../engine/database/migrate';
import { writeRow } from '../engine/database/write-row';
import { StateFile } from '../engine/state-file';
import { stateTables } from '../engine/state-tables';
import { DataFolder } from '../service/data-folder';
import { MailLog } from '../service/mail/mail-log';
import { ServiceDatabase } from '../service/service-database';

const folders: string[] = [];
const newFolder = () => {
  const folder = mkdtempSync(join(tmpdir(), 'updates-'));
  folders.push(folder);
  return folder;
};
afterEach(() => folders.splice(0).forEach(folder => rmSync(folder, { recursive: true })));

const openMail = (folder: string) => {
  const database = MailDatabase.open(folder);
  migrate(database, () => undefined);
  return database;
};

/** As the first version has left it in which people keep their mail. */
function layFirstRelease(folder: string, name: string): void {
  const first = new Sqlite(join(folder, name));
  first.exec(readFileSync(join(import.meta.dirname, 'first-release', `${name}.sql`), 'utf8'));
  first.close();
}

/** Tables, indexes and triggers by their names. A table's columns may stand in any order. */
function shapeOf(path: string): Record<string, string | string[]> {
  const sqlite = new Sqlite(path, { readonly: true });
  const made = sqlite.prepare('SELECT name, sql FROM sqlite_master WHERE sql IS NOT NULL').all();
  sqlite.close();
  return Object.fromEntries(
    (made as { name: string; sql: string }[]).map(({ name, sql }) => {
      const text = sql.replace(/[`"]/g, '').replace(/\s+/g, ' ');
      if (!text.startsWith('CREATE TABLE')) return [name, text];
      return [name, text.split(/ ?[,()] ?/).sort()];
    }),
  );
}

/**
 * `first-release` has the files as they were when people began to keep their mail here, so it stays as it is: whoever
 * comes from there passes all that has changed since. What fails here would keep everybody from new mail or drafts.
 * ARCHITECTURE.md tells where a new column goes.
 */
it.each<[string, (folder: string) => { close(): void } | Promise<{ close(): void }>, string]>([
  [
    'larchfield.db',
    openMail,
    `SELECT subject FROM ThreadSearch JOIN Message ON threadId = content_id JOIN MessageBody USING (id)
      WHERE ThreadSearch MATCH 'lighthouse' AND value LIKE '%lighthouse%'`,
  ],
  [
    'drovan.state',
    folder => StateFile.open(join(folder, 'drovan.state'), stateTables),
    'SELECT draft, text FROM StoredDraft, LocalCard',
  ],
  ['service.db', folder => ServiceDatabase.open(new DataFolder(folder)), 'SELECT 1'],
  ['lines.db', folder => MailLog.open(folder), 'SELECT 1'],
])('gives %s of the first release all that a new one has', async (name, open, kept) => {
  const [fresh, updated] = [newFolder(), newFolder()];
  layFirstRelease(updated, name);
  for (const folder of [fresh, updated]) (await open(folder)).close();
  expect(shapeOf(join(updated, name))).toEqual(shapeOf(join(fresh, name)));
  const sqlite = new Sqlite(join(updated, name), { readonly: true });
  expect(sqlite.prepare(kept).all()).toHaveLength(1);
  sqlite.close();
});

it.each(['Thread', 'Message'] as const)(
  'fills the new columns of each %s that was there, as it does for new mail',
  table => {
    const folder = newFolder();
    layFirstRelease(folder, 'larchfield.db');
    const database = openMail(folder);
    const row = () => database.get<{ data: string }>(`SELECT * FROM ${table}`)!;
    const updated = row();
    database.run(`DELETE FROM ${table}`);
    writeRow(database, table, undefined, JSON.parse(updated.data));
    expect(updated).toEqual(row());
    database.close();
  },
);

import { existsSync, renameSync, rmSync } from 'node:fs';
import Sqlite from 'better-sqlite3';
import { isDamage } from './database/sqlite-file';

/** Fails when a file is damaged anywhere: half of its notes could say that a mail was never sent. */
export function checkWhole(sqlite: Sqlite.Database): void {
  const result = String(sqlite.pragma('quick_check(1)', { simple: true }));
  if (result !== 'ok') throw new Sqlite.SqliteError(result, 'SQLITE_CORRUPT');
}

/**
 * Makes room for a new state file. Should this be cut off, the log that is left does no harm: SQLite
 * deletes it when it lies beside an empty file.
 */
export function setAside(path: string): void {
  for (const ending of ['', '-wal']) {
    rmSync(`${path}.damaged${ending}`, { force: true });
    if (existsSync(path + ending)) renameSync(path + ending, `${path}.damaged${ending}`);
  }
}

/** Once a new file has taken over what can be read. */
export function forgetDamaged(path: string): void {
  for (const ending of ['', '-wal']) rmSync(`${path}.damaged${ending}`, { force: true });
}

/**
 * Fills the tables of a new state file with what can be read of the one that was set aside. Returns
 * whether there is one.
 */
export function takeOverRows(sqlite: Sqlite.Database, path: string): boolean {
  if (!existsSync(`${path}.damaged`)) return false;
  const damaged = new Sqlite(`${path}.damaged`);
  const tables = sqlite
    .prepare("SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'")
    .pluck()
    .all() as string[];
  for (const table of tables) {
    const keys = sqlite
      .prepare('SELECT name FROM pragma_table_info(?) WHERE pk > 0 ORDER BY pk')
      .pluck()
      .all(table) as string[];
    // What lies behind the damage is reached from the other end.
    for (const direction of ['ASC', 'DESC']) {
      const order = keys.map(key => `${key} ${direction}`).join();
      if (copyRows(damaged, sqlite, table, order)) break;
    }
  }
  damaged.close();
  return true;
}

/** False when the damage has ended it. */
function copyRows(
  from: Sqlite.Database,
  to: Sqlite.Database,
  table: string,
  order: string,
): boolean {
  try {
    const rows = from.prepare(`SELECT * FROM ${table} ORDER BY ${order}`).iterate();
    for (const row of rows as Iterable<Record<string, unknown>>) {
      const columns = Object.keys(row);
      if (!Object.values(row).every(isReadable)) continue;
      const marks = columns.map(() => '?').join();
      to.prepare(`INSERT OR IGNORE INTO ${table} (${columns.join()}) VALUES (${marks})`).run(
        ...Object.values(row),
      );
    }
    return true;
  } catch (error) {
    if (isDamage(error)) return false;
    throw error;
  }
}

/** Objects are kept as JSON: one that nobody can read would stop the engine each time it starts. */
function isReadable(value: unknown): boolean {
  if (typeof value !== 'string' || !/^[[{]/.test(value)) return true;
  try {
    JSON.parse(value);
    return true;
  } catch {
    return false;
  }
}

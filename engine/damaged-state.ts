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
    const columns = sqlite
      .prepare('SELECT name, pk FROM pragma_table_info(?) ORDER BY pk')
      .all(table) as Column[];
    const keys = columns.filter(({ pk }) => pk > 0).map(({ name }) => name);
    // What lies behind the damage is reached from the other end.
    for (const direction of ['ASC', 'DESC']) {
      const order = keys.map(key => `${key} ${direction}`).join();
      if (copyRows(damaged, sqlite, { table, columns, order })) break;
    }
  }
  damaged.close();
  return true;
}

/** `pk`: its place in the table's key, or 0. */
interface Column {
  readonly name: string;
  readonly pk: number;
}

/** False when the damage has ended it. */
function copyRows(
  from: Sqlite.Database,
  to: Sqlite.Database,
  { table, columns, order }: { table: string; columns: readonly Column[]; order: string },
): boolean {
  try {
    // Another version of the program may have written it, with other tables and columns.
    if (!from.prepare('SELECT 1 FROM sqlite_master WHERE name = ?').get(table)) return true;
    const rows = from.prepare(`SELECT * FROM ${table} ORDER BY ${order}`).iterate();
    for (const row of rows as Iterable<Record<string, unknown>>) {
      if (!Object.values(row).every(isReadable)) continue;
      const names = columns.map(({ name }) => name).filter(name => name in row);
      const marks = names.map(() => '?').join();
      to.prepare(`INSERT OR IGNORE INTO ${table} (${names.join()}) VALUES (${marks})`).run(
        ...names.map(name => row[name]),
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

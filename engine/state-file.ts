import { chmodSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { SqliteFile } from './database/sqlite-file';

const BETWEEN_TRIES = 50;

export function stateFilePath(configDir: string, accountId: string): string {
  return join(configDir, `drovan-${accountId}.state`);
}

/**
 * What no mail server holds and the client's rebuild of the database must not lose: unfinished
 * tasks, unsaved drafts, snooze times, chosen folders. Small, and on the disk before anything
 * relies on it.
 *
 * An open state file is also the account's lock. The system gives it back when the process ends,
 * however it ends, so two engines never serve one account.
 */
export class StateFile extends SqliteFile {
  /** Waits for a former engine of the account to end. `tables`: what creates the missing tables. */
  static async open(
    path: string,
    tables: readonly string[],
    patience = 60_000,
  ): Promise<StateFile> {
    const deadline = Date.now() + patience;
    for (;;) {
      const sqlite = new Sqlite(path, { timeout: 0 });
      try {
        chmodSync(path, 0o600);
        sqlite.pragma('locking_mode = EXCLUSIVE');
        sqlite.pragma('journal_mode = WAL');
        sqlite.pragma('synchronous = FULL');
        sqlite.exec('BEGIN EXCLUSIVE');
        for (const table of tables) sqlite.exec(table);
        sqlite.exec('COMMIT');
        return new StateFile(sqlite);
      } catch (error) {
        sqlite.close();
        if (!isLocked(error) || Date.now() > deadline) throw error;
      }
      // Not SQLite's own waiting: that would keep this process from hearing the client.
      await new Promise(resolve => setTimeout(resolve, BETWEEN_TRIES));
    }
  }
}

function isLocked(error: unknown): boolean {
  return /^SQLITE_BUSY/.test((error as { code?: string }).code ?? '');
}

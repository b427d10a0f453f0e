import { chmodSync, statSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { checkWhole, forgetDamaged, setAside, takeOverRows } from './damaged-state';
import { isBusy, isDamage, makeTables, SqliteFile, type Tables } from './database/sqlite-file';

const BETWEEN_TRIES = 50;

export function stateFilePath(configDir: string, accountId: string): string {
  return join(configDir, `drovan-${accountId}.state`);
}

/** How much a state file knows, as its `user_version`. At first it may know less than the database. */
const [COMPLETE, REMAINS] = [1, 2];

/**
 * What no mail server holds and the client's rebuild of the database must not lose: unfinished
 * tasks, unsaved drafts, snooze times, chosen folders. Small, and on the disk before anything
 * relies on it.
 *
 * An open state file is also the account's lock. The system gives it back when the process ends,
 * however it ends, so two engines never serve one account.
 *
 * A damaged file is set aside, and a new one takes over what can be read of it. The database knows much
 * of the rest; see `completeState`.
 */
export class StateFile extends SqliteFile {
  /** Waits for a former engine of the account to end. */
  static async open(path: string, tables: Tables, patience = 60_000): Promise<StateFile> {
    const deadline = performance.now() + patience;
    let hasSetAside = false;
    for (;;) {
      const file = inodeOf(path);
      const sqlite = new Sqlite(path, { timeout: 0 });
      try {
        chmodSync(path, 0o600);
        sqlite.pragma('locking_mode = EXCLUSIVE');
        sqlite.pragma('journal_mode = WAL');
        sqlite.pragma('synchronous = FULL');
        sqlite.exec('BEGIN EXCLUSIVE');
        checkWhole(sqlite);
        const isNew = sqlite.prepare('SELECT 1 FROM sqlite_master').get() === undefined;
        makeTables(sqlite, tables);
        if (isNew && takeOverRows(sqlite, path)) sqlite.pragma(`user_version = ${REMAINS}`);
        sqlite.exec('COMMIT');
        forgetDamaged(path);
        return new StateFile(sqlite);
      } catch (error) {
        sqlite.close();
        if (isDamage(error) && !hasSetAside) {
          hasSetAside = true;
          // Unless another engine has just done so: then this is its new one.
          if (inodeOf(path) === file) setAside(path);
        } else if (!isBusy(error) || performance.now() > deadline) throw error;
      }
      // Not SQLite's own waiting: that would keep this process from hearing the client.
      await new Promise(resolve => setTimeout(resolve, BETWEEN_TRIES));
    }
  }

  /** Differs from that of any copy. */
  get fileNumber(): number {
    return statSync(this.sqlite.name).ino;
  }

  /** Taken over from a damaged file: something may have happened that it does not tell. */
  get isRemains(): boolean {
    return this.sqlite.pragma('user_version', { simple: true }) === REMAINS;
  }

  get isComplete(): boolean {
    return this.sqlite.pragma('user_version', { simple: true }) === COMPLETE;
  }

  noteComplete(): void {
    this.sqlite.pragma(`user_version = ${COMPLETE}`);
  }
}

function inodeOf(path: string): number | undefined {
  return statSync(path, { throwIfNoEntry: false })?.ino;
}

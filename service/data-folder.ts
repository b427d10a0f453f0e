import { randomBytes } from 'node:crypto';
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { isBusy } from '../engine/database/sqlite-file';
import { NotAccepted } from './not-accepted';

/** Everything that the service keeps, for its own user alone. */
export class DataFolder {
  /** Whether this process has begun it. */
  readonly isNew: boolean;

  constructor(readonly path: string) {
    mkdirSync(path, { recursive: true, mode: 0o700 });
    chmodSync(path, 0o700);
    this.isNew = !existsSync(this.database);
  }

  get database(): string {
    return join(this.path, 'service.db');
  }

  /** The configuration directory of a mailbox's engine. */
  mailFolder(mailboxId: string): string {
    return join(this.path, 'mail', mailboxId);
  }

  /**
   * What stored passwords are encrypted with: whoever copies the database alone cannot read them.
   *
   * @param isNew whether nothing can have been stored yet. Later another key would be of no use.
   */
  passwordKey(isNew: boolean): Buffer {
    const given = process.env['QUENBY_SERVICE_KEY'];
    if (given) return Buffer.from(given, 'base64url');
    const file = join(this.path, 'passwords.key');
    if (!existsSync(file)) {
      if (!isNew) throw this.lostKey();
      try {
        writeFileSync(file, randomBytes(32).toString('base64url'), { mode: 0o600, flag: 'wx' });
      } catch (error) {
        // A command beside the service was quicker.
        if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
      }
    }
    return Buffer.from(readFileSync(file, 'utf8'), 'base64url');
  }

  /** For whoever has restored the folder in part. */
  lostKey(): NotAccepted {
    return new NotAccepted(
      `The passwords in ${this.database} cannot be read: passwords.key is missing beside it, or is another one. ` +
        'Put it back from a copy. If there is none, move service.db away and set up the service anew; ' +
        'leave the folder “mail” where it is, for it holds drafts and contacts.',
    );
  }

  /**
   * False while another service works here. The system gives the place back when this process ends,
   * however it ends.
   */
  claim(): boolean {
    const lock = new Sqlite(join(this.path, 'running.lock'), { timeout: 0 });
    try {
      lock.pragma('locking_mode = EXCLUSIVE');
      lock.exec('BEGIN EXCLUSIVE');
      claims.add(lock);
      return true;
    } catch (error) {
      lock.close();
      if (isBusy(error)) return false;
      throw error;
    }
  }
}

/** Collected as garbage, they would be given back. */
const claims = new Set<Sqlite.Database>();

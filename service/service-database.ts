import { chmodSync } from 'node:fs';
import Sqlite from 'better-sqlite3';
import {
  hasNoRoom,
  makeTables,
  SqliteFile,
  type Tables,
  type Value,
} from '../engine/database/sqlite-file';
import type { DataFolder } from './data-folder';
import { fileTokenTables } from './files/file-tokens';
import { publishedRuleTables } from './filters/published-rules';
import { rulesToEndTables } from './filters/rules-to-end';
import { mailRuleTables } from './following/mail-rule-lists';
import { settingTables } from './following/setting-keys';
import { devicePasswordTables } from './gateway/device-passwords';
import { acceptedMessageTables } from './mail/accepted-messages';
import { mailboxTables } from './mailboxes/mailboxes';
import { claimTables } from './moments/claims';
import { newsletterTables } from './newsletter/newsletter';
import { personTables } from './people/people';
import { secondFactorTables } from './people/second-factors';
import { sessionTables } from './people/sessions';
import { portalTables } from './portal/portal-visits';
import { pushTables } from './push/push-subscriptions';
import { scheduleTables } from './schedules/schedules';
import { signInCodeTables } from './sign-in/sign-in-codes';
import { toldMetadataTables } from './tracking/told-metadata';

/** Each subject keeps its own tables, and names them here. */
const tables: Tables = [
  ...personTables,
  ...secondFactorTables,
  ...sessionTables,
  ...fileTokenTables,
  ...portalTables,
  ...signInCodeTables,
  ...mailboxTables,
  ...acceptedMessageTables,
  ...scheduleTables,
  ...pushTables,
  ...newsletterTables,
  ...toldMetadataTables,
  ...claimTables,
  ...devicePasswordTables,
  ...settingTables,
  ...mailRuleTables,
  ...publishedRuleTables,
  ...rulesToEndTables,
];

/** People, what they may use, and what follows them. Commands write to it beside the running service. */
export class ServiceDatabase extends SqliteFile {
  /** For what is good to know, and no more: on a full disk people go on reading. */
  note(sql: string, ...values: readonly Value[]): void {
    try {
      this.run(sql, ...values);
    } catch (error) {
      if (!hasNoRoom(error)) throw error;
    }
  }

  static open(folder: DataFolder): ServiceDatabase {
    const sqlite = new Sqlite(folder.database, { timeout: 10_000 });
    chmodSync(folder.database, 0o600);
    sqlite.pragma('journal_mode = WAL');
    // A sent mail or an accepted task must be remembered after a power cut.
    sqlite.pragma('synchronous = FULL');
    sqlite.pragma('foreign_keys = ON');
    const database = new ServiceDatabase(sqlite);
    database.write(() => makeTables(sqlite, tables));
    return database;
  }
}

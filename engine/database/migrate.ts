import { statfsSync } from 'node:fs';
import {
  accessStatements,
  recountStatements,
  schemaStatements,
} from '../../app/src/flux/models/database-schema';
import { GMAIL_CONTAINERS } from '../../app/src/utils/gmail-folders';
import type { MailDatabase } from './mail-database';
import { privateTables } from './private-tables';
import { modelClasses } from './tables';

const FIRST_VERSION = 1;

/** For rows of folders. People may have Gmail hide "All Mail" from mail programs, but not the others. */
const isGmail = GMAIL_CONTAINERS.map(name => `data ->> '$.path' LIKE '${name}/%'`).join(' OR ');

/** The engines go through all mail of accounts whose folders are labels. */
const SHOW_LABELS_ANEW = `INSERT OR IGNORE INTO EngineOutdatedFolder (id, accountId)
  SELECT id, accountId FROM EngineFolder
    WHERE accountId IN (SELECT accountId FROM Folder WHERE data ->> '$.role' = 'all' OR ${isGmail})`;

/**
 * What changed between the versions of the database. Each step runs once, in a transaction of its
 * own; tables, indexes and triggers that are merely missing are created afterwards.
 */
const steps: readonly { readonly takesLong: boolean; readonly statements: readonly string[] }[] = [
  {
    // Conversations in which nothing was received had no date; see `summarizeThread`.
    takesLong: false,
    statements: [
      `UPDATE Thread SET lastMessageReceivedTimestamp =
          (SELECT date FROM Message WHERE threadId = Thread.id
            ORDER BY draft, data ->> '$.folder.role' = 'spam', date LIMIT 1)
        WHERE lastMessageReceivedTimestamp IS NULL`,
      `UPDATE Thread SET data = json_set(data, '$.lmrt', lastMessageReceivedTimestamp)
        WHERE lastMessageReceivedTimestamp IS NOT NULL AND data ->> '$.lmrt' IS NULL`,
      `UPDATE ThreadCategory SET lastMessageReceivedTimestamp =
          (SELECT lastMessageReceivedTimestamp FROM Thread WHERE Thread.id = ThreadCategory.id)
        WHERE lastMessageReceivedTimestamp IS NULL`,
    ],
  },
  // It did not tell when a message had been tried.
  { takesLong: false, statements: ['DROP TABLE IF EXISTS EnginePassedOver'] },
  {
    // The search had lost what moved messages say, and took Chinese and Japanese sentences for words.
    // Most texts are here: the engines read them again while the person goes on.
    takesLong: false,
    statements: [
      `INSERT OR IGNORE INTO EngineUnsearched (accountId, date, messageId)
        SELECT accountId, date, id FROM Message`,
    ],
  },
  // Where folders are labels, a message was shown in one of them only, and often not in the inbox.
  { takesLong: false, statements: [SHOW_LABELS_ANEW] },
  // Then it was missing among all mail.
  { takesLong: false, statements: [SHOW_LABELS_ANEW] },
];

const NEWEST_VERSION = FIRST_VERSION + steps.length;

const WORTH_COMPACTING = 100_000_000;

/** `tell`: "running migration" and "running vacuum" make the client open a window that says so. */
export function migrate(database: MailDatabase, tell: (text: string) => void): void {
  const { sqlite } = database;
  const version = sqlite.pragma('user_version', { simple: true }) as number;
  if (version > NEWEST_VERSION) {
    throw new Error('The local database was written by a newer version of Quenby.');
  }
  // A new database has nothing to change yet.
  const waiting = version === 0 ? [] : steps.slice(version - FIRST_VERSION);
  waiting.forEach(({ takesLong, statements }, index) => {
    if (takesLong) tell('running migration');
    database.write(() => {
      for (const statement of statements) sqlite.exec(statement);
      // Not later: should this be cut off, the version would promise tables that are not there.
      if (index === waiting.length - 1) createMissing(database);
      sqlite.pragma(`user_version = ${version + index + 1}`);
    });
  });
  if (waiting.length === 0) {
    database.write(() => {
      createMissing(database);
      sqlite.pragma(`user_version = ${NEWEST_VERSION}`);
    });
  }
  if (isWorthCompacting(database)) {
    tell('running vacuum');
    sqlite.exec('VACUUM');
  }
}

function createMissing({ sqlite }: MailDatabase): void {
  for (const statement of [
    ...schemaStatements(modelClasses),
    ...accessStatements,
    ...privateTables,
    ...recountStatements,
  ]) {
    sqlite.exec(statement);
  }
}

/** For an engine that starts before the client has migrated, as tests and the hosted service do. */
export function isMigrated(database: MailDatabase): boolean {
  return database.sqlite.pragma('user_version', { simple: true }) === NEWEST_VERSION;
}

function isWorthCompacting({ sqlite }: MailDatabase): boolean {
  const read = (name: string) => sqlite.pragma(name, { simple: true }) as number;
  const [pages, free, pageSize] = [read('page_count'), read('freelist_count'), read('page_size')];
  if (free * 4 < pages || free * pageSize < WORTH_COMPACTING) return false;
  // The compact copy lies beside the old file until it is complete.
  const disk = statfsSync(sqlite.name);
  return disk.bavail * disk.bsize > 2 * pages * pageSize;
}

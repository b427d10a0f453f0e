import { davRowsOfAccount, davTables } from '../dav/dav-tables';

/**
 * What only the engines read in the database, beside the client's tables: how the rows hang
 * together with what lies on the servers.
 */
export const privateTables: readonly string[] = [
  /** How far a folder has been read. `lowestUid`: everything from there up to `uidNext` is known. */
  `CREATE TABLE IF NOT EXISTS EngineFolder (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL,
    uidValidity INTEGER NOT NULL,
    uidNext INTEGER NOT NULL,
    lowestUid INTEGER NOT NULL,
    highestModseq TEXT NOT NULL,
    flagsCheckedAt INTEGER NOT NULL
  ) WITHOUT ROWID`,
  /** Folders that were renamed or deleted, while threads and messages still show them as before. */
  `CREATE TABLE IF NOT EXISTS EngineOutdatedFolder (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL
  ) WITHOUT ROWID`,
  /**
   * One row for each row of Message. `digest` with the Message-ID tells whether two messages are the
   * same. `lostAt`: since which Unix millisecond it lies in no folder; it may turn up in another one.
   */
  `CREATE TABLE IF NOT EXISTS EngineMessage (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL,
    digest TEXT NOT NULL,
    marks INTEGER NOT NULL DEFAULT 0,
    lostAt INTEGER
  ) WITHOUT ROWID`,
  `CREATE INDEX IF NOT EXISTS EngineMessageLost ON EngineMessage (accountId, lostAt)
    WHERE lostAt IS NOT NULL`,
  /** Announced as new (2), and the person's mail rules have not run yet (4); see `mark`. */
  `CREATE INDEX IF NOT EXISTS EngineMessageUnruled ON EngineMessage (accountId)
    WHERE marks & 6 = 2`,
  /** Where each message lies on the server, and how it is marked there. */
  `CREATE TABLE IF NOT EXISTS EnginePlace (
    folderId TEXT NOT NULL,
    uid INTEGER NOT NULL,
    messageId TEXT NOT NULL,
    unread INTEGER NOT NULL,
    starred INTEGER NOT NULL,
    PRIMARY KEY (folderId, uid)
  ) WITHOUT ROWID`,
  'CREATE INDEX IF NOT EXISTS EnginePlaceMessage ON EnginePlace (messageId)',
  /** Messages that could not be read, and when that was tried last, in Unix seconds. */
  `CREATE TABLE IF NOT EXISTS EnginePassedOver (
    folderId TEXT NOT NULL,
    uid INTEGER NOT NULL,
    triedAt INTEGER NOT NULL,
    PRIMARY KEY (folderId, uid)
  ) WITHOUT ROWID`,
  /** Which conversation knows a Message-ID, those of messages that never came among them. */
  `CREATE TABLE IF NOT EXISTS EngineReference (
    accountId TEXT NOT NULL,
    headerMessageId TEXT NOT NULL,
    threadId TEXT NOT NULL,
    PRIMARY KEY (accountId, headerMessageId)
  ) WITHOUT ROWID`,
  /**
   * Files still to be fetched for messages whose text is stored. The client asks for a text once, and
   * a stored text promises that they follow.
   */
  `CREATE TABLE IF NOT EXISTS EngineDownload (
    fileId TEXT PRIMARY KEY,
    accountId TEXT NOT NULL,
    messageId TEXT NOT NULL
  ) WITHOUT ROWID`,
  'CREATE INDEX IF NOT EXISTS EngineReferenceThread ON EngineReference (threadId)',
  `CREATE INDEX IF NOT EXISTS EngineSearchRowOutdated ON EngineSearchRow (accountId)
    WHERE isOutdated`,
  /** Messages whose text the search does not know yet. `isOutdated`: a former version has read and stored it. */
  `CREATE TABLE IF NOT EXISTS EngineUnsearched (
    accountId TEXT NOT NULL,
    date INTEGER NOT NULL,
    messageId TEXT NOT NULL,
    isOutdated INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (accountId, date, messageId)
  ) WITHOUT ROWID`,
  ...davTables,
];

/** Every private table with an account's rows, and how they are found. */
export const privateRowsOfAccount: Readonly<Record<string, string>> = {
  EnginePlace: `folderId IN (SELECT id FROM
    (SELECT id, accountId FROM EngineFolder UNION SELECT id, accountId FROM EngineOutdatedFolder)
    WHERE accountId = ?)`,
  EnginePassedOver: 'folderId IN (SELECT id FROM EngineFolder WHERE accountId = ?)',
  EngineFolder: 'accountId = ?',
  EngineOutdatedFolder: 'accountId = ?',
  EngineMessage: 'accountId = ?',
  EngineReference: 'accountId = ?',
  EngineDownload: 'accountId = ?',
  EngineUnsearched: 'accountId = ?',
  EngineSearchRow: 'accountId = ?',
  ...davRowsOfAccount,
};

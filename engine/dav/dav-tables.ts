/** What the engine notes about calendars and address books, in the database and in the state file. */

export const davTables = [
  /**
   * `missing`: how many complete listings in a row lack it. The tokens tell whether anything in it has
   * changed.
   */
  `CREATE TABLE IF NOT EXISTS EngineDavCollection (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL,
    kind TEXT NOT NULL,
    url TEXT NOT NULL,
    holds TEXT NOT NULL,
    isReadOnly INTEGER NOT NULL,
    isOthers INTEGER NOT NULL DEFAULT 0,
    syncToken TEXT NOT NULL DEFAULT '',
    changeTag TEXT NOT NULL DEFAULT '',
    missing INTEGER NOT NULL DEFAULT 0
  ) WITHOUT ROWID`,
  /** When all addresses of a collection were compared last. */
  `CREATE TABLE IF NOT EXISTS EngineDavComparison (
    collectionId TEXT PRIMARY KEY,
    comparedAt INTEGER NOT NULL
  ) WITHOUT ROWID`,
  /**
   * One row for each event, task, card and group. While a change of the person's waits to reach the
   * server, the client's row shows it, and \`serverText\` is what the server has; otherwise it is null.
   * Without an etag the server does not have the object.
   */
  `CREATE TABLE IF NOT EXISTS EngineDavObject (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL,
    collectionId TEXT NOT NULL,
    url TEXT NOT NULL,
    uid TEXT NOT NULL,
    tableName TEXT NOT NULL,
    etag TEXT NOT NULL,
    serverText TEXT,
    searchRow INTEGER
  ) WITHOUT ROWID`,
  'CREATE INDEX IF NOT EXISTS EngineDavObjectUrl ON EngineDavObject (collectionId, url)',
  'CREATE INDEX IF NOT EXISTS EngineDavObjectUid ON EngineDavObject (collectionId, uid)',
  /** Groups name their members by UID, also such as have not come yet. */
  `CREATE TABLE IF NOT EXISTS EngineGroupMember (
    groupId TEXT NOT NULL,
    uid TEXT NOT NULL,
    PRIMARY KEY (groupId, uid)
  ) WITHOUT ROWID`,
  /** Groups have no room for their cards in the client's tables. */
  `CREATE TABLE IF NOT EXISTS EngineGroupCard (
    groupId TEXT PRIMARY KEY,
    text TEXT NOT NULL
  ) WITHOUT ROWID`,
  'CREATE INDEX IF NOT EXISTS EngineGroupMemberUid ON EngineGroupMember (uid)',
];

export const davRowsOfAccount = {
  EngineDavComparison: 'collectionId IN (SELECT id FROM EngineDavCollection WHERE accountId = ?)',
  EngineGroupMember: 'groupId IN (SELECT id FROM EngineDavObject WHERE accountId = ?)',
  EngineGroupCard: 'groupId IN (SELECT id FROM EngineDavObject WHERE accountId = ?)',
  EngineDavObject: 'accountId = ?',
  EngineDavCollection: 'accountId = ?',
};

export const davStateTables = [
  /** Where the servers were found; an empty address when there was none. */
  `CREATE TABLE IF NOT EXISTS DavHome (
    kind TEXT PRIMARY KEY,
    home TEXT NOT NULL,
    lookedAt INTEGER NOT NULL
  ) WITHOUT ROWID`,
  /** People found in mail whom the user has deleted. */
  'CREATE TABLE IF NOT EXISTS HiddenContact (id TEXT PRIMARY KEY) WITHOUT ROWID',
  /** The address book of an account without a server for one. */
  `CREATE TABLE IF NOT EXISTS LocalCard (
    objectId TEXT PRIMARY KEY,
    text TEXT NOT NULL
  ) WITHOUT ROWID`,
];

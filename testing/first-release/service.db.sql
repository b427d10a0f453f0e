PRAGMA user_version = 0;
CREATE TABLE Person (
    id TEXT PRIMARY KEY,
    emailAddress TEXT NOT NULL UNIQUE COLLATE NOCASE,
    firstName TEXT NOT NULL,
    lastName TEXT NOT NULL,
    password TEXT NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE SecondFactor (
    personId TEXT PRIMARY KEY REFERENCES Person ON DELETE CASCADE,
    secret TEXT NOT NULL,
    lastStep INTEGER NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE Session (
    id TEXT PRIMARY KEY,
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    client TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    usedAt INTEGER NOT NULL
  , browser TEXT) WITHOUT ROWID;
CREATE TABLE FileToken (
    id TEXT PRIMARY KEY,
    sessionId TEXT NOT NULL REFERENCES Session ON DELETE CASCADE,
    endsAt INTEGER NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE PortalVisit (
    id TEXT PRIMARY KEY,
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    endsAt INTEGER NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE SignInCode (
    id TEXT PRIMARY KEY,
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    client TEXT NOT NULL,
    redirectUri TEXT NOT NULL,
    challenge TEXT NOT NULL,
    endsAt INTEGER NOT NULL,
    sessionId TEXT
  ) WITHOUT ROWID;
CREATE TABLE Mailbox (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    id TEXT NOT NULL UNIQUE,
    emailAddress TEXT NOT NULL UNIQUE COLLATE NOCASE,
    displayName TEXT NOT NULL,
    settings TEXT NOT NULL,
    isAlwaysOn INTEGER NOT NULL DEFAULT 1,
    changedAt INTEGER NOT NULL
  , loginRest TEXT);
CREATE TABLE MailboxAccess (
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    mailboxId TEXT NOT NULL REFERENCES Mailbox (id) ON DELETE CASCADE,
    isAdded INTEGER NOT NULL,
    PRIMARY KEY (personId, mailboxId)
  ) WITHOUT ROWID;
CREATE TABLE RemovedMailbox (
    id TEXT PRIMARY KEY,
    mailDeletedAt INTEGER
  ) WITHOUT ROWID;
CREATE TABLE AcceptedMessage (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    mailboxId TEXT NOT NULL REFERENCES Mailbox (id) ON DELETE CASCADE,
    taskId TEXT,
    text TEXT NOT NULL,
    UNIQUE (mailboxId, taskId)
  );
CREATE TABLE Schedule (
    mailboxId TEXT NOT NULL REFERENCES Mailbox (id) ON DELETE CASCADE,
    headerMessageId TEXT NOT NULL,
    given INTEGER NOT NULL,
    due INTEGER NOT NULL,
    isOver INTEGER NOT NULL DEFAULT 0,
    tracked TEXT,
    PRIMARY KEY (mailboxId, headerMessageId, given)
  ) WITHOUT ROWID;
CREATE TABLE PushSubscription (
    endpoint TEXT PRIMARY KEY,
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    keys TEXT NOT NULL
  , sessionId TEXT REFERENCES Session ON DELETE CASCADE) WITHOUT ROWID;
CREATE TABLE NewsletterReader (
    emailAddress TEXT NOT NULL COLLATE NOCASE,
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    name TEXT NOT NULL,
    status TEXT NOT NULL,
    PRIMARY KEY (personId, emailAddress)
  ) WITHOUT ROWID;
CREATE TABLE ToldMetadata (
    owner TEXT NOT NULL,
    accountId TEXT NOT NULL,
    objectId TEXT NOT NULL,
    pluginId TEXT NOT NULL,
    objectType TEXT NOT NULL,
    version INTEGER NOT NULL,
    value TEXT NOT NULL,
    token TEXT,
    headerMessageId TEXT,
    recipients TEXT NOT NULL,
    changeNumber INTEGER NOT NULL UNIQUE,
    isOwed INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (owner, accountId, objectId, pluginId)
  ) WITHOUT ROWID;
CREATE TABLE Claim (
    owner TEXT NOT NULL,
    accountId TEXT NOT NULL,
    deed TEXT NOT NULL,
    claimant TEXT NOT NULL,
    claimedAt INTEGER NOT NULL,
    PRIMARY KEY (owner, accountId, deed)
  ) WITHOUT ROWID;
CREATE TABLE DevicePassword (
    id TEXT PRIMARY KEY,
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    mailboxId TEXT NOT NULL REFERENCES Mailbox (id) ON DELETE CASCADE,
    label TEXT NOT NULL,
    usedAt INTEGER NOT NULL
  , sessionId TEXT) WITHOUT ROWID;
CREATE TABLE Setting (
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    key TEXT NOT NULL,
    value TEXT NOT NULL,
    version INTEGER NOT NULL,
    PRIMARY KEY (personId, key)
  ) WITHOUT ROWID;
CREATE TABLE MailRuleList (
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    emailAddress TEXT NOT NULL,
    rules TEXT NOT NULL,
    updatedAt TEXT NOT NULL,
    PRIMARY KEY (personId, emailAddress)
  ) WITHOUT ROWID;
CREATE TABLE PublishedRules (
    mailboxId TEXT PRIMARY KEY REFERENCES Mailbox (id) ON DELETE CASCADE,
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    script TEXT NOT NULL
  );
CREATE TABLE RulesToEnd (
    mailboxId TEXT PRIMARY KEY REFERENCES Mailbox (id) ON DELETE CASCADE,
    since INTEGER NOT NULL
  );
CREATE INDEX ScheduleDue ON Schedule (due) WHERE isOver = 0;
CREATE UNIQUE INDEX ToldMetadataToken ON ToldMetadata (token) WHERE token IS NOT NULL;
CREATE INDEX ToldMetadataOwed ON ToldMetadata (accountId) WHERE isOwed = 1;
CREATE INDEX ClaimTime ON Claim (claimedAt);
CREATE TRIGGER endOldSubscriptions AFTER DELETE ON Session BEGIN
    DELETE FROM PushSubscription WHERE personId = OLD.personId AND sessionId IS NULL;
  END;

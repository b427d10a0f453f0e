PRAGMA user_version = 1;
CREATE TABLE StoredTask (
    position INTEGER PRIMARY KEY AUTOINCREMENT,
    id TEXT NOT NULL UNIQUE,
    task TEXT NOT NULL,
    notes TEXT NOT NULL,
    hasBegun INTEGER NOT NULL DEFAULT 0,
    isUndone INTEGER NOT NULL DEFAULT 0,
    finishedAt INTEGER
  );
CREATE TABLE StoredTaskObject (
    objectId TEXT NOT NULL,
    taskId TEXT NOT NULL,
    PRIMARY KEY (objectId, taskId)
  ) WITHOUT ROWID;
CREATE TABLE HeldLetter (
    id TEXT PRIMARY KEY,
    objectId TEXT NOT NULL,
    isFree INTEGER NOT NULL DEFAULT 0,
    task TEXT NOT NULL
  );
CREATE TABLE ChosenRole (role TEXT PRIMARY KEY, path TEXT NOT NULL) WITHOUT ROWID;
CREATE TABLE FolderNewId (formerId TEXT PRIMARY KEY, id TEXT NOT NULL)
    WITHOUT ROWID;
CREATE TABLE FirstSight (
    path TEXT PRIMARY KEY,
    uidValidity INTEGER NOT NULL,
    uidNext INTEGER NOT NULL,
    since INTEGER NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE Namesake (
    id TEXT PRIMARY KEY,
    digest TEXT NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE StoredMetadata (
    class TEXT NOT NULL,
    owner TEXT NOT NULL,
    pluginId TEXT NOT NULL,
    version INTEGER NOT NULL,
    value TEXT NOT NULL,
    expiration INTEGER,
    changedAt INTEGER NOT NULL,
    PRIMARY KEY (class, owner, pluginId)
  ) WITHOUT ROWID;
CREATE TABLE SharedMetadata (
    owner TEXT NOT NULL,
    pluginId TEXT NOT NULL,
    decidedAt INTEGER NOT NULL,
    isTold INTEGER NOT NULL,
    PRIMARY KEY (owner, pluginId)
  ) WITHOUT ROWID;
CREATE TABLE ServiceClock (one INTEGER PRIMARY KEY, ahead INTEGER NOT NULL);
CREATE TABLE StoredDraft (
    headerMessageId TEXT PRIMARY KEY,
    id TEXT NOT NULL,
    draft TEXT NOT NULL,
    savedAt INTEGER NOT NULL,
    copies TEXT NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE RemovedDraft (
    headerMessageId TEXT PRIMARY KEY,
    removed TEXT NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE UntoldSending (
    id TEXT PRIMARY KEY,
    leftAt INTEGER NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE LostDraft (
    headerMessageId TEXT PRIMARY KEY,
    lost TEXT NOT NULL,
    since INTEGER NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE KeptFile (
    id TEXT PRIMARY KEY,
    leftFiles TEXT NOT NULL,
    since INTEGER NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE Delivery (
    taskId TEXT NOT NULL,
    address TEXT NOT NULL,
    outcome TEXT NOT NULL,
    answer TEXT NOT NULL,
    date INTEGER NOT NULL,
    PRIMARY KEY (taskId, address)
  ) WITHOUT ROWID;
CREATE TABLE ComputerName (name TEXT PRIMARY KEY) WITHOUT ROWID;
CREATE TABLE RuleForward (
    headerMessageId TEXT NOT NULL,
    matter TEXT NOT NULL,
    draft TEXT NOT NULL,
    notedAt INTEGER NOT NULL,
    PRIMARY KEY (headerMessageId, matter)
  ) WITHOUT ROWID;
CREATE TABLE ToldNews (
    messageId TEXT PRIMARY KEY,
    folderId TEXT NOT NULL,
    toldAt INTEGER NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE ToldHeader (
    messageId TEXT PRIMARY KEY,
    fields TEXT NOT NULL,
    toldAt INTEGER NOT NULL
  );
CREATE TABLE SentMail (
    taskId TEXT PRIMARY KEY,
    headerMessageId TEXT NOT NULL,
    id TEXT NOT NULL,
    date INTEGER NOT NULL,
    isWhole INTEGER NOT NULL,
    isMarked INTEGER NOT NULL,
    draft TEXT
  ) WITHOUT ROWID;
CREATE TABLE FolderExport (
    taskId TEXT PRIMARY KEY,
    uidValidity INTEGER NOT NULL,
    lastUid INTEGER NOT NULL,
    exported INTEGER NOT NULL,
    failed INTEGER NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE DavHome (
    kind TEXT PRIMARY KEY,
    home TEXT NOT NULL,
    lookedAt INTEGER NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE HiddenContact (id TEXT PRIMARY KEY) WITHOUT ROWID;
CREATE TABLE LocalCard (
    objectId TEXT PRIMARY KEY,
    text TEXT NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE ReadResults (
    one INTEGER PRIMARY KEY CHECK (one = 1),
    cursor TEXT NOT NULL
  );
CREATE TABLE Forgetting (isUnfinished INTEGER PRIMARY KEY);
INSERT INTO StoredDraft (headerMessageId, id, draft, savedAt, copies) VALUES ('CFFA45DA-C37C-46D9-A85D-6D8B2EA8B6FB@quenby.example', '61aef6dff89727544b0cc3f10d96f537', '{"metadata":[],"files":[],"subject":"Lunch","aid":"annexampleorg","v":0,"to":[{"name":"Ben","email":"ben@example.org","__cls":"Contact"}],"cc":[],"bcc":[],"from":[{"name":"Ann","email":"ann@example.org","__cls":"Contact"}],"replyTo":[],"date":1798911226.19,"body":"<p>Shall we meet?</p>","events":[],"hMsgId":"CFFA45DA-C37C-46D9-A85D-6D8B2EA8B6FB@quenby.example","draft":true,"pristine":false,"__cls":"Message"}', 1798911226237, '[]');
INSERT INTO LocalCard (objectId, text) VALUES ('e2818cbf972154c2a7d8ad38593b597d', 'BEGIN:VCARD
VERSION:3.0
UID:cem
FN:Cem
EMAIL:cem@example.org
N:;;;;
END:VCARD
');
CREATE INDEX StoredTaskFinished ON StoredTask (finishedAt);
CREATE INDEX StoredMetadataExpiration ON StoredMetadata (expiration)
    WHERE expiration IS NOT NULL;
CREATE INDEX SentMailHeader ON SentMail (headerMessageId);

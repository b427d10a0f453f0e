PRAGMA user_version = 9;
CREATE TABLE `File` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT, filename TEXT);
CREATE TABLE `Event` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT, calendarId TEXT, icsuid TEXT, recurrenceId TEXT, status TEXT, recurrenceStart INTEGER, recurrenceEnd INTEGER);
CREATE TABLE `Todo` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT, calendarId TEXT, icsuid TEXT, etag TEXT, due INTEGER, completed INTEGER DEFAULT 0);
CREATE TABLE `Label` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT, role TEXT, path TEXT);
CREATE TABLE `Folder` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT, role TEXT, path TEXT);
CREATE TABLE `ModelPluginMetadata` (`id` TEXT, `value` TEXT);
CREATE TABLE `ThreadCategory` (`id` TEXT, `value` TEXT, inAllMail INTEGER DEFAULT 0, lastMessageReceivedTimestamp INTEGER, lastMessageSentTimestamp INTEGER, unread INTEGER DEFAULT 0);
CREATE TABLE `ThreadFolder` (`id` TEXT, `value` TEXT);
CREATE TABLE `ThreadLabel` (`id` TEXT, `value` TEXT, inAllMail INTEGER DEFAULT 0, lastMessageReceivedTimestamp INTEGER, lastMessageSentTimestamp INTEGER, unread INTEGER DEFAULT 0);
CREATE TABLE `ThreadContact` (`id` TEXT, `value` TEXT);
CREATE TABLE `Thread` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT, version INTEGER, subject TEXT, unread INTEGER DEFAULT 0, starred INTEGER DEFAULT 0, firstMessageTimestamp INTEGER, lastMessageReceivedTimestamp INTEGER, lastMessageSentTimestamp INTEGER, inAllMail INTEGER DEFAULT 0);
CREATE TABLE `Account` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT, emailAddress TEXT);
CREATE TABLE `MessageContact` (`id` TEXT, `value` TEXT);
CREATE TABLE `MessageBody` (`id` TEXT PRIMARY KEY, `value` TEXT);
CREATE TABLE `MessageFile` (`id` TEXT, `value` TEXT);
CREATE TABLE `MessageEvent` (`id` TEXT, `value` TEXT);
CREATE TABLE `Message` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT, version INTEGER, date INTEGER, unread INTEGER DEFAULT 0, starred INTEGER DEFAULT 0, threadId TEXT, headerMessageId TEXT, draft INTEGER DEFAULT 0);
CREATE TABLE `ContactContactGroup` (`id` TEXT, `value` TEXT);
CREATE TABLE `Contact` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT, hidden INTEGER DEFAULT 0, source TEXT, email TEXT, refs INTEGER);
CREATE TABLE `ContactBook` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT);
CREATE TABLE `ContactGroup` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT);
CREATE TABLE `Category` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT, role TEXT, path TEXT);
CREATE TABLE `Calendar` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT);
CREATE TABLE `ProviderSyncbackRequest` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT, type TEXT);
CREATE TABLE `Task` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT, status TEXT);
CREATE TABLE `ThreadCounts` (`categoryId` TEXT PRIMARY KEY, `unread` INTEGER, `total` INTEGER);
CREATE VIRTUAL TABLE `ThreadSearch` USING fts5(tokenize = 'porter unicode61 remove_diacritics 2', content_id UNINDEXED, subject, to_, from_, categories, body);
CREATE VIRTUAL TABLE `ContactSearch` USING fts5(tokenize = 'porter unicode61 remove_diacritics 2', content_id UNINDEXED, content);
CREATE VIRTUAL TABLE `EventSearch` USING fts5(tokenize = 'porter unicode61 remove_diacritics 2', content_id UNINDEXED, title, description, location, participants);
CREATE TABLE EngineSearchRow (
    threadId TEXT PRIMARY KEY,
    accountId TEXT NOT NULL,
    rowNumber INTEGER NOT NULL,
    isOutdated INTEGER NOT NULL DEFAULT 0
  ) WITHOUT ROWID;
CREATE TABLE EngineFolder (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL,
    uidValidity INTEGER NOT NULL,
    uidNext INTEGER NOT NULL,
    lowestUid INTEGER NOT NULL,
    highestModseq TEXT NOT NULL,
    flagsCheckedAt INTEGER NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE EngineOutdatedFolder (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE EngineMessage (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL,
    digest TEXT NOT NULL,
    marks INTEGER NOT NULL DEFAULT 0,
    lostAt INTEGER
  ) WITHOUT ROWID;
CREATE TABLE EnginePlace (
    folderId TEXT NOT NULL,
    uid INTEGER NOT NULL,
    messageId TEXT NOT NULL,
    unread INTEGER NOT NULL,
    starred INTEGER NOT NULL,
    PRIMARY KEY (folderId, uid)
  ) WITHOUT ROWID;
CREATE TABLE EnginePassedOver (
    folderId TEXT NOT NULL,
    uid INTEGER NOT NULL,
    triedAt INTEGER NOT NULL,
    PRIMARY KEY (folderId, uid)
  ) WITHOUT ROWID;
CREATE TABLE EngineReference (
    accountId TEXT NOT NULL,
    headerMessageId TEXT NOT NULL,
    threadId TEXT NOT NULL,
    PRIMARY KEY (accountId, headerMessageId)
  ) WITHOUT ROWID;
CREATE TABLE EngineDownload (
    fileId TEXT PRIMARY KEY,
    accountId TEXT NOT NULL,
    messageId TEXT NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE EngineUnsearched (
    accountId TEXT NOT NULL,
    date INTEGER NOT NULL,
    messageId TEXT NOT NULL,
    PRIMARY KEY (accountId, date, messageId)
  ) WITHOUT ROWID;
CREATE TABLE EngineDavCollection (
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
  ) WITHOUT ROWID;
CREATE TABLE EngineDavComparison (
    collectionId TEXT PRIMARY KEY,
    comparedAt INTEGER NOT NULL
  ) WITHOUT ROWID;
CREATE TABLE EngineDavObject (
    id TEXT PRIMARY KEY,
    accountId TEXT NOT NULL,
    collectionId TEXT NOT NULL,
    url TEXT NOT NULL,
    uid TEXT NOT NULL,
    tableName TEXT NOT NULL,
    etag TEXT NOT NULL,
    serverText TEXT,
    searchRow INTEGER
  ) WITHOUT ROWID;
CREATE TABLE EngineGroupMember (
    groupId TEXT NOT NULL,
    uid TEXT NOT NULL,
    PRIMARY KEY (groupId, uid)
  ) WITHOUT ROWID;
CREATE TABLE EngineGroupCard (
    groupId TEXT PRIMARY KEY,
    text TEXT NOT NULL
  ) WITHOUT ROWID;
INSERT INTO Folder (id, data, accountId, role, path) VALUES ('eb09dc59e2c87b4af6027e0dda3c7b88', '{"id":"eb09dc59e2c87b4af6027e0dda3c7b88","aid":"annexampleorg","role":"inbox","path":"INBOX","__cls":"Folder","v":2,"localStatus":{"uidnext":2,"busy":false,"syncedMinUID":1,"bodiesPresent":1,"bodiesWanted":1}}', 'annexampleorg', 'inbox', 'INBOX');
INSERT INTO ThreadCategory (id, value, inAllMail, lastMessageReceivedTimestamp, lastMessageSentTimestamp, unread) VALUES ('0a4cf49d7ddcaa94d43cd96b9af2bf6a', 'eb09dc59e2c87b4af6027e0dda3c7b88', 1, 1767571200, NULL, 1);
INSERT INTO Thread (id, data, accountId, version, subject, unread, starred, firstMessageTimestamp, lastMessageReceivedTimestamp, lastMessageSentTimestamp, inAllMail) VALUES ('0a4cf49d7ddcaa94d43cd96b9af2bf6a', '{"id":"0a4cf49d7ddcaa94d43cd96b9af2bf6a","aid":"annexampleorg","metadata":[],"labels":[],"subject":"Harbour","snippet":"The lighthouse is open","unread":true,"starred":false,"folders":[{"id":"eb09dc59e2c87b4af6027e0dda3c7b88","aid":"annexampleorg","role":"inbox","path":"INBOX","__cls":"Folder"}],"participants":[{"name":"Ben","email":"ben@example.org","__cls":"Contact"},{"name":"Ann","email":"ann@example.org","__cls":"Contact"}],"attachmentCount":0,"fmt":1767571200,"lmrt":1767571200,"inAllMail":true,"__cls":"Thread","v":2}', 'annexampleorg', 2, 'Harbour', 1, 0, 1767571200, 1767571200, NULL, 1);
INSERT INTO MessageBody (id, value) VALUES ('d820856202b7f6cb231812ed912a636f', 'The lighthouse is open
');
INSERT INTO Message (id, data, accountId, version, date, unread, starred, threadId, headerMessageId, draft) VALUES ('d820856202b7f6cb231812ed912a636f', '{"id":"d820856202b7f6cb231812ed912a636f","aid":"annexampleorg","metadata":[],"to":[{"name":"Ann","email":"ann@example.org","__cls":"Contact"}],"cc":[],"bcc":[],"from":[{"name":"Ben","email":"ben@example.org","__cls":"Contact"}],"replyTo":[],"date":1767571200,"files":[],"unread":true,"events":[],"starred":false,"snippet":"The lighthouse is open","threadId":"0a4cf49d7ddcaa94d43cd96b9af2bf6a","hMsgId":"letter-1@example.org","subject":"Harbour","draft":false,"folder":{"id":"eb09dc59e2c87b4af6027e0dda3c7b88","aid":"annexampleorg","role":"inbox","path":"INBOX","__cls":"Folder"},"__cls":"Message","v":2,"plaintext":true}', 'annexampleorg', 2, 1767571200, 1, 0, '0a4cf49d7ddcaa94d43cd96b9af2bf6a', 'letter-1@example.org', 0);
INSERT INTO ThreadSearch (rowid, content_id, subject, to_, from_, categories, body) VALUES (1, '0a4cf49d7ddcaa94d43cd96b9af2bf6a', 'Harbour', 'Ann ann@example.org', 'Ben ben@example.org', 'inbox', 'The lighthouse is open
');
INSERT INTO EngineSearchRow (threadId, accountId, rowNumber, isOutdated) VALUES ('0a4cf49d7ddcaa94d43cd96b9af2bf6a', 'annexampleorg', 1, 0);
CREATE INDEX ThreadCategoryReceived ON ThreadCategory(value, lastMessageReceivedTimestamp, inAllMail, unread, id);
CREATE INDEX ThreadCategorySent ON ThreadCategory(value, lastMessageSentTimestamp, inAllMail, id);
CREATE INDEX ThreadCategoryThread ON ThreadCategory(id);
CREATE INDEX ThreadReceived ON Thread(lastMessageReceivedTimestamp);
CREATE INDEX ThreadSearched ON Thread(id, accountId, inAllMail, lastMessageReceivedTimestamp);
CREATE INDEX ThreadStarred ON Thread(lastMessageReceivedTimestamp) WHERE starred != 0;
CREATE INDEX MessageThread ON Message(threadId, date);
CREATE INDEX MessageHeaderId ON Message(headerMessageId);
CREATE INDEX MessageDraft ON Message(date) WHERE draft != 0;
CREATE INDEX MessageAccount ON Message(accountId, date);
CREATE INDEX ModelPluginMetadataPlugin ON ModelPluginMetadata(value, id);
CREATE INDEX ModelPluginMetadataObject ON ModelPluginMetadata(id);
CREATE INDEX ContactContactGroupGroup ON ContactContactGroup(value, id);
CREATE INDEX ContactContactGroupContact ON ContactContactGroup(id);
CREATE INDEX ContactRefs ON Contact(refs);
CREATE INDEX ContactEmail ON Contact(email);
CREATE INDEX EventUid ON Event(icsuid);
CREATE TRIGGER ThreadCategoryAdded AFTER INSERT ON ThreadCategory BEGIN
    INSERT INTO ThreadCounts (categoryId, unread, total) VALUES (NEW.value, NEW.unread, 1)
    ON CONFLICT (categoryId) DO UPDATE SET unread = unread + excluded.unread, total = total + 1;
  END;
CREATE TRIGGER ThreadCategoryRemoved AFTER DELETE ON ThreadCategory BEGIN
    UPDATE ThreadCounts SET unread = unread - OLD.unread, total = total - 1
    WHERE categoryId = OLD.value;
  END;
CREATE INDEX EngineMessageLost ON EngineMessage (accountId, lostAt)
    WHERE lostAt IS NOT NULL;
CREATE INDEX EngineMessageUnruled ON EngineMessage (accountId)
    WHERE marks & 6 = 2;
CREATE INDEX EnginePlaceMessage ON EnginePlace (messageId);
CREATE INDEX EngineReferenceThread ON EngineReference (threadId);
CREATE INDEX EngineSearchRowOutdated ON EngineSearchRow (accountId)
    WHERE isOutdated;
CREATE INDEX EngineDavObjectUrl ON EngineDavObject (collectionId, url);
CREATE INDEX EngineDavObjectUid ON EngineDavObject (collectionId, uid);
CREATE INDEX EngineGroupMemberUid ON EngineGroupMember (uid);

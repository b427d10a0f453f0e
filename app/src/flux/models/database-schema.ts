/**
 * The tables of the local database. They follow from the attribute tables of the classes, so the
 * sync engine that writes them, the browser's replica and the queries cannot drift apart.
 */
import type { Attribute } from '../attributes/attribute';
import { AttributeCollection } from '../attributes/attribute-collection';
import { AttributeJoinedData } from '../attributes/attribute-joined-data';
import type { ModelClass } from './model';

/** What creates every table that the client's queries name. Running it again changes nothing. */
export function schemaStatements(modelClasses: readonly ModelClass[]): string[] {
  const tables = new Map<string, string>();
  // Several attributes and classes may share a side table: its first definition stands.
  const add = (name: string, columns: readonly string[]) => {
    if (!tables.has(name)) {
      tables.set(name, `CREATE TABLE IF NOT EXISTS \`${name}\` (${columns.join(', ')})`);
    }
  };

  for (const klass of modelClasses) {
    const attributes: Attribute[] = Object.values(klass.attributes);
    for (const attribute of attributes) {
      if (attribute instanceof AttributeCollection && attribute.hasJoinTable()) {
        const copies = attribute.joinQueryableBy.map(key => klass.attributes[key]?.columnSQL());
        add(attribute.tableNameForJoinAgainst(klass), [
          '`id` TEXT',
          '`value` TEXT',
          ...copies.filter(column => typeof column === 'string'),
        ]);
      }
      if (attribute instanceof AttributeJoinedData && attribute.modelTable) {
        add(attribute.modelTable, ['`id` TEXT PRIMARY KEY', '`value` TEXT']);
      }
    }
    const columns = attributes.filter(attribute => attribute.needsColumn());
    add(klass.name, [
      '`id` TEXT PRIMARY KEY',
      '`data` TEXT',
      ...columns.map(attribute => attribute.columnSQL()!),
    ]);
  }
  return [...tables.values(), ...FIXED_TABLES];
}

const FIXED_TABLES = [
  'CREATE TABLE IF NOT EXISTS `ThreadCounts` (`categoryId` TEXT PRIMARY KEY, `unread` INTEGER, `total` INTEGER)',
  fullTextTable('ThreadSearch', 'subject, to_, from_, categories, body'),
  // With word forms, "may" would be looked for as "mai", and find Mr. Mailer but not Maya.
  fullTextTable('ContactSearch', 'content', 'unicode61 remove_diacritics 2'),
];

/** Unless told otherwise it knows the forms of English words: "concerts" is found by "concert". */
function fullTextTable(
  name: string,
  columns: string,
  tokenize = 'porter unicode61 remove_diacritics 2',
): string {
  return `CREATE VIRTUAL TABLE IF NOT EXISTS \`${name}\` USING fts5(tokenize = '${tokenize}', content_id UNINDEXED, ${columns})`;
}

/**
 * What makes the queries fast and keeps the counts: run it after the tables of all classes exist.
 * The folder index deliberately does not begin with `inAllMail`: queries ask for `inAllMail != 0`,
 * which no index can seek, and such an index is slower than none.
 */
export const accessStatements: readonly string[] = [
  fullTextTable('EventSearch', 'title, description, location, participants'),
  // Where the row of each thread lies in ThreadSearch: it can be found quickly by nothing else.
  `CREATE TABLE IF NOT EXISTS EngineSearchRow (
    threadId TEXT PRIMARY KEY,
    accountId TEXT NOT NULL,
    rowNumber INTEGER NOT NULL,
    isOutdated INTEGER NOT NULL DEFAULT 0
  ) WITHOUT ROWID`,

  index(
    'ThreadCategoryReceived',
    'ThreadCategory(value, lastMessageReceivedTimestamp, inAllMail, unread, id)',
  ),
  index('ThreadCategorySent', 'ThreadCategory(value, lastMessageSentTimestamp, inAllMail, id)'),
  index('ThreadCategoryThread', 'ThreadCategory(id)'),
  index('ThreadReceived', 'Thread(lastMessageReceivedTimestamp)'),
  // A search knows the ids of thousands, of which it takes the newest: this spares it their data.
  index('ThreadSearched', 'Thread(id, accountId, inAllMail, lastMessageReceivedTimestamp)'),
  index('ThreadStarred', 'Thread(lastMessageReceivedTimestamp) WHERE starred != 0'),
  index('MessageThread', 'Message(threadId, date)'),
  index('MessageHeaderId', 'Message(headerMessageId)'),
  index('MessageDraft', 'Message(date) WHERE draft != 0'),
  index('MessageAccount', 'Message(accountId, date)'),
  index('ModelPluginMetadataPlugin', 'ModelPluginMetadata(value, id)'),
  index('ModelPluginMetadataObject', 'ModelPluginMetadata(id)'),
  index('ContactContactGroupGroup', 'ContactContactGroup(value, id)'),
  index('ContactContactGroupContact', 'ContactContactGroup(id)'),
  index('ContactRefs', 'Contact(refs)'),
  index('ContactEmail', 'Contact(email)'),
  index('EventUid', 'Event(icsuid)'),

  `CREATE TRIGGER IF NOT EXISTS ThreadCategoryAdded AFTER INSERT ON ThreadCategory BEGIN
    INSERT INTO ThreadCounts (categoryId, unread, total) VALUES (NEW.value, NEW.unread, 1)
    ON CONFLICT (categoryId) DO UPDATE SET unread = unread + excluded.unread, total = total + 1;
  END`,
  `CREATE TRIGGER IF NOT EXISTS ThreadCategoryRemoved AFTER DELETE ON ThreadCategory BEGIN
    UPDATE ThreadCounts SET unread = unread - OLD.unread, total = total - 1
    WHERE categoryId = OLD.value;
  END`,
];

function index(name: string, target: string): string {
  return `CREATE INDEX IF NOT EXISTS ${name} ON ${target}`;
}

/** Counts anew what the triggers keep, for rows that were written before they existed. */
export const recountStatements: readonly string[] = [
  'DELETE FROM ThreadCounts',
  'INSERT INTO ThreadCounts SELECT value, SUM(unread), COUNT(*) FROM ThreadCategory GROUP BY value',
];

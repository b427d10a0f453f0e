import { afterEach, beforeEach, expect, it } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { DatabaseObjectRegistry } from '../../registries/database-object-registry';
import { Task } from '../tasks/task';
import { statementsForDelta } from './database-rows';
import { recountStatements, schemaStatements } from './database-schema';
import { Folder } from './folder';
import { Message } from './message';
import { modelClasses } from './model-classes';
import { Thread } from './thread';

let database: ModelDatabase;
beforeEach(() => void (database = new ModelDatabase()));
afterEach(() => database.close());

const rows = (sql: string) => database.sqlite.prepare(sql).all();
const inbox = new Folder({ id: 'inbox', role: 'inbox', path: 'INBOX' });
const archive = new Folder({ id: 'archive', role: 'archive', path: 'Archive' });

it('describes the tables that queries name, each once', () => {
  const statements = schemaStatements(modelClasses);
  expect(statements).toContain(
    'CREATE TABLE IF NOT EXISTS `ThreadCategory` (`id` TEXT, `value` TEXT, inAllMail INTEGER ' +
      'DEFAULT 0, lastMessageReceivedTimestamp INTEGER, lastMessageSentTimestamp INTEGER, ' +
      'unread INTEGER DEFAULT 0)',
  );
  expect(statements).toContain(
    'CREATE TABLE IF NOT EXISTS `Folder` (`id` TEXT PRIMARY KEY, `data` TEXT, accountId TEXT, ' +
      'role TEXT, path TEXT)',
  );
  expect(statements.filter(sql => sql.includes('`ModelPluginMetadata`'))).toHaveLength(1);
});

it('stores a thread with a row for each folder, and counts them', () => {
  const thread = new Thread({
    id: 'a',
    unread: true,
    folders: [inbox, archive],
    lastMessageReceivedTimestamp: new Date(10_500),
  });
  database.persist(thread);
  thread.folders = [archive];
  thread.unread = false;
  database.persist(thread);

  expect(rows('SELECT id, unread, starred, subject FROM Thread')).toEqual([
    { id: 'a', unread: 0, starred: 0, subject: null },
  ]);
  expect(rows('SELECT * FROM ThreadCategory')).toEqual([
    {
      id: 'a',
      value: 'archive',
      inAllMail: 0,
      lastMessageReceivedTimestamp: 11,
      lastMessageSentTimestamp: null,
      unread: 0,
    },
  ]);
  const counts = [
    { categoryId: 'archive', unread: 0, total: 1 },
    { categoryId: 'inbox', unread: 0, total: 0 },
  ];
  expect(rows('SELECT * FROM ThreadCounts ORDER BY categoryId')).toEqual(counts);
  for (const sql of recountStatements) database.sqlite.exec(sql);
  expect(rows('SELECT * FROM ThreadCounts')).toEqual([counts[0]]);

  database.unpersist(thread);
  expect(rows('SELECT id FROM Thread UNION ALL SELECT id FROM ThreadCategory')).toEqual([]);
});

it('keeps a body until a change brings another, and never beside the message', () => {
  const bodies = () => rows('SELECT value FROM MessageBody');
  database.persist(new Message({ id: 'a', body: '<p>Hi</p>' }));
  database.persist(new Message({ id: 'a', unread: true }));
  expect(bodies()).toEqual([{ value: '<p>Hi</p>' }]);
  expect(rows("SELECT id FROM Message WHERE data LIKE '%Hi%'")).toEqual([]);
  database.persist(new Message({ id: 'a', body: null }));
  expect(bodies()).toEqual([{ value: null }]);
});

it('finds an object by a plug-in only while that has a value there', () => {
  const message = new Message({ id: 'a' });
  message.directlyAttachMetadata('snooze', { expiration: null });
  message.directlyAttachMetadata('empty', null);
  database.persist(message);
  expect(rows('SELECT * FROM ModelPluginMetadata')).toEqual([{ id: 'a', value: 'snooze' }]);
  // Live lists tell it without the table.
  const isFoundBy = (id: string) =>
    message.matches([Message.attributes.pluginMetadata.contains(id)]);
  expect([isFoundBy('snooze'), isFoundBy('empty')]).toEqual([true, false]);
});

it('stores a delta line in the table that it names, and passes over unknown ones', () => {
  class SendDraftTask extends Task {}
  DatabaseObjectRegistry.register('SendDraftTask', () => SendDraftTask);
  const json = { id: 'a', status: 'local', __cls: 'SendDraftTask' };
  const line = { type: 'persist', modelClass: 'Task', modelJSONs: [json] } as const;

  const { models, statements } = statementsForDelta(line);
  expect(models[0]).toBeInstanceOf(SendDraftTask);
  expect(statements).toEqual([
    {
      sql: 'INSERT OR REPLACE INTO `Task` (`id`, `data`, `accountId`, `status`) VALUES (?, ?, ?, ?)',
      values: ['a', JSON.stringify(json), null, 'local'],
    },
  ]);
  expect(statementsForDelta({ ...line, modelClass: 'ProcessState' }).statements).toEqual([]);
});

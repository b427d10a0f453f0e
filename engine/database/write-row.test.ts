import Sqlite from 'better-sqlite3';
import { expect, it } from 'vitest';
import { buildPersistStatements } from '../../app/src/flux/models/database-rows';
import { accessStatements, schemaStatements } from '../../app/src/flux/models/database-schema';
import type { MessageJSON, MetadataJSON, ThreadJSON } from '../model-json';
import { SqliteFile } from './sqlite-file';
import { classOfTable, modelClasses } from './tables';
import { writeRow } from './write-row';

function emptyDatabase(): SqliteFile {
  const sqlite = new Sqlite(':memory:');
  for (const sql of [...schemaStatements(modelClasses), ...accessStatements]) sqlite.exec(sql);
  return new SqliteFile(sqlite);
}

const folder = (name: string) =>
  ({ id: name, aid: 'ann', role: '', path: name, __cls: 'Folder' }) as const;
const metadata = (pluginId: string, value: MetadataJSON['value']) =>
  ({ pluginId, v: 1, value, __cls: 'PluginMetadata' }) as const;

const thread: ThreadJSON = {
  id: 't1',
  aid: 'ann',
  v: 1,
  metadata: [],
  snippet: '',
  subject: 'Lunch',
  unread: true,
  starred: false,
  folders: [folder('inbox')],
  labels: [],
  participants: [],
  attachmentCount: 0,
  fmt: 1_700_000_000,
  lmrt: 1_700_000_000,
  inAllMail: true,
  __cls: 'Thread',
};
const message: MessageJSON = {
  ...{ id: 'm1', aid: 'ann', v: 1, metadata: [], to: [], cc: [], bcc: [], from: [], replyTo: [] },
  ...{ date: 1_700_000_000, files: [], unread: true, events: [], starred: false, snippet: '' },
  ...{ threadId: 't1', hMsgId: 'a@b', subject: 'Lunch', draft: false, folder: folder('inbox') },
  __cls: 'Message',
};

it.each([
  [
    'Thread',
    [
      thread,
      { ...thread, v: 2, snippet: 'At noon', lmst: 1_700_000_100 },
      {
        ...thread,
        v: 3,
        folders: [folder('a'), folder('b')],
        metadata: [metadata('snooze', { a: 1 })],
      },
      { ...thread, v: 4, unread: false, lmrt: undefined, metadata: [metadata('snooze', {})] },
    ],
  ],
  ['Message', [message, { ...message, v: 2, threadId: 't2', draft: true, unread: false }]],
] as const)('stores each state of a %s as the client would', (table, states) => {
  const [written, expected] = [emptyDatabase(), emptyDatabase()];
  const contentOf = (database: SqliteFile) =>
    [table, 'ThreadCategory', 'ThreadCounts', 'ModelPluginMetadata'].map(name =>
      database.all(`SELECT * FROM ${name} ORDER BY 1, 2`),
    );
  states.forEach((state, index) => {
    writeRow(written, table, states[index - 1], state);
    for (const { sql, values } of buildPersistStatements(classOfTable(table), [{ ...state }])
      .statements) {
      expected.run(sql, ...values);
    }
    expect(contentOf(written)).toEqual(contentOf(expected));
  });
});

import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import Database from 'better-sqlite3';
import { build } from 'esbuild';
import { expect, it } from 'vitest';
import { accessStatements, schemaStatements } from './database-schema';
import { modelClasses, registerModelClasses } from './model-classes';
import { convertToModel } from './utils/model-json';

/** The columns that the client's queries name, after `id`. */
const TABLES = {
  Thread:
    'data accountId version subject unread starred firstMessageTimestamp lastMessageReceivedTimestamp lastMessageSentTimestamp inAllMail',
  Message: 'data accountId version date unread starred threadId headerMessageId draft',
  Folder: 'data accountId role path',
  Label: 'data accountId role path',
  Contact: 'data accountId hidden source email refs',
  ContactBook: 'data accountId',
  ContactGroup: 'data accountId',
  Calendar: 'data accountId',
  Event: 'data accountId calendarId icsuid recurrenceId status recurrenceStart recurrenceEnd',
  Todo: 'data accountId calendarId icsuid etag due completed',
  ThreadCategory: 'value inAllMail lastMessageReceivedTimestamp lastMessageSentTimestamp unread',
  ModelPluginMetadata: 'value',
  ContactContactGroup: 'value',
  MessageBody: 'value',
};

it('the classes describe the tables that queries read', () => {
  const database = new Database(':memory:');
  for (const statement of schemaStatements(modelClasses)) database.exec(statement);
  for (const statement of accessStatements) database.exec(statement);
  for (const [table, columns] of Object.entries(TABLES)) {
    const found = database.pragma(`table_info(${table})`) as { name: string }[];
    expect(found.map(column => column.name).join(' '), table).toBe(`id ${columns}`);
  }
});

it('every class comes back from its JSON', () => {
  registerModelClasses();
  for (const klass of modelClasses) {
    const model = convertToModel({ id: 'a', aid: 'b', __cls: klass.name });
    expect(model).toBeInstanceOf(klass);
    expect(model.toJSON()).toMatchObject({ id: 'a', aid: 'b', __cls: klass.name });
  }
});

it('the classes load in plain Node, without stores, views or date parsers', async () => {
  const bundle = await build({
    stdin: {
      contents: `import { modelClasses } from './model-classes'; console.log(modelClasses.length);`,
      resolveDir: import.meta.dirname,
    },
    bundle: true,
    platform: 'node',
    format: 'esm',
    write: false,
    metafile: true,
  });
  const inputs = Object.keys(bundle.metafile.inputs);
  expect(inputs.filter(path => /stores|components|node_modules/.test(path))).toEqual([]);
  const { stdout } = await promisify(execFile)(process.execPath, [
    '--input-type=module',
    '--eval',
    bundle.outputFiles[0]!.text,
  ]);
  expect(stdout.trim()).toBe(String(modelClasses.length));
});

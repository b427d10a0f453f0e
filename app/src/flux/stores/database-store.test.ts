import { open } from 'node:fs/promises';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { PageInProcess, eventually, removePagePrograms } from '../../../../testing/page-in-process';
import { Folder } from '../models/folder';
import { Thread } from '../models/thread';
import { DatabaseChangeRecord } from './database-change-record';
import type { DatabaseStore as DatabaseStoreType } from './database-store';

let page: PageInProcess;
let engine: ModelDatabase;
let DatabaseStore: typeof DatabaseStoreType;

beforeAll(async () => {
  page = await PageInProcess.open();
  engine = new ModelDatabase(page.folder);
  const threads = ['a', 'b', 'c'].map((id, i) => new Thread({ id, subject: id, unread: i > 0 }));
  engine.persist(...threads);
  ({ DatabaseStore } = await import('./database-store'));
});
afterAll(async () => {
  engine.close();
  await page.close();
  await removePagePrograms();
});

it('answers what was asked before it had opened, in order', async () => {
  expect(DatabaseStore._open).toBe(false);
  const answered: string[] = [];
  const ask = async (name: string, query: PromiseLike<unknown>) => {
    await query;
    answered.push(name);
  };
  await Promise.all([
    ask('all', DatabaseStore.findAll(Thread)),
    ask('one', DatabaseStore.find(Thread, 'a')),
    ask('count', DatabaseStore.count(Thread)),
    new Promise<void>(resolve => DatabaseStore._emitter!.once('ready', resolve)),
  ]);
  expect(answered).toEqual(['all', 'one', 'count']);
});

it('gives models, numbers and plain rows, from either reader', async () => {
  const { unread } = Thread.attributes;
  expect(await DatabaseStore.find(Thread, 'b')).toMatchObject({ id: 'b', unread: true });
  expect(await DatabaseStore.findBy(Thread, { id: 'none' })).toBeNull();
  expect(await DatabaseStore.findAll(Thread, [unread.equal(true)]).background()).toHaveLength(2);
  expect(await DatabaseStore.count(Thread, { unread: false })).toBe(1);
  const sql = 'SELECT ? AS yes, ? AS no, ? AS absent';
  expect(await DatabaseStore._query(sql, [true, false, undefined])).toEqual([
    { yes: 1, no: 0, absent: null },
  ]);
  await expect(DatabaseStore._query('SELECT oops', [1])).rejects.toThrow(
    'DatabaseStore: Query SELECT oops, [1] failed no such column: oops',
  );
});

it('puts models in the place of their ids', async () => {
  const a = new Thread({ id: 'a' });
  const modelify = (list: unknown) => DatabaseStore.modelify(Thread, list as (Thread | string)[]);
  const models = await modelify(['c', a, 'gone', 'b']);
  expect(models.map(({ id }) => id)).toEqual(['c', 'a', 'b']);
  expect(models[1]).toBe(a);
  expect(await modelify('a')).toEqual([]);
  expect(() => modelify(['a', 3])).toThrow('modelify: Not sure how to convert 3 into a Thread');
});

it.each<[string, () => unknown]>([
  [
    'DatabaseStore::find - You must provide a string id',
    () => DatabaseStore.find(Thread, 3 as never),
  ],
  [
    'DatabaseStore::count - You must provide a class',
    () => DatabaseStore.count(undefined as never),
  ],
  ['no longer permits writes', () => DatabaseStore.inTransaction()],
])('refuses: %s', (message, ask) => expect(ask).toThrow(message));

it('tells of changes as models, and of their kind alone in JSON', () => {
  const json = { id: 'f', aid: 'x', path: 'INBOX', __cls: 'Folder' };
  const record = DatabaseChangeRecord.fromDelta({
    type: 'persist',
    modelClass: 'Folder',
    modelJSONs: [json],
  });
  expect(record.objects).toEqual([new Folder({ id: 'f', accountId: 'x', path: 'INBOX' })]);
  expect(record.objectsRawJSON).toEqual([json]);
  expect(JSON.stringify(record)).toBe('{"type":"persist","objectClass":"Folder"}');
});

it.each([
  'The process that reads the database ended unexpectedly',
  // so does a disk say it that has no room for another file
  'DatabaseStore: Query SELECT 1, [] failed unable to open database file',
])('keeps the database when it cannot be read for now: %s', async message => {
  const host = window.quenbyHost!;
  const { invoke } = host;
  const error = new Error(message);
  vi.spyOn(host, 'invoke').mockImplementation((channel, ...args) =>
    channel === 'database:open' ? Promise.reject(error) : invoke(channel, ...args),
  );
  vi.resetModules();
  const { DatabaseStore: another } = await import('./database-store');
  expect(await another._query('SELECT 1 AS one')).toEqual([{ one: 1 }]);
  expect([page.sent, page.reported.splice(0)]).toEqual([[], [error]]);
  vi.restoreAllMocks();
});

describe('a damaged database', () => {
  it('is built anew', async () => {
    const text = 'database disk image is malformed';
    await expect(DatabaseStore._query(`SELECT '${text}' FROM nowhere`)).rejects.toThrow('no such');
    expect(page.sent).toEqual([]);

    engine.persist(
      ...Array.from(
        { length: 500 },
        (_, i) => new Thread({ id: `t${i}`, subject: 'x'.repeat(500) }),
      ),
    );
    engine.sqlite.pragma('wal_checkpoint(TRUNCATE)');
    const file = await open(page.databasePath, 'r+');
    const { size } = await file.stat();
    await file.write(Buffer.alloc(size / 2, 7), 0, undefined, Math.floor(size / 4));
    await file.close();

    // Another reader: the first one still remembers most of it.
    const threads = DatabaseStore.findAll(Thread).background();
    await expect(threads).rejects.toThrow('Expected query result to be an array.');
    await eventually(() =>
      expect(page.sent).toEqual([
        ['command', 'application:reset-database', { errorMessage: expect.stringContaining(text) }],
      ]),
    );
  });
});

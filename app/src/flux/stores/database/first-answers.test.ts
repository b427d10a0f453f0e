import { readFile } from 'node:fs/promises';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { ModelDatabase } from '../../../../../testing/model-database';
import {
  PageInProcess,
  eventually,
  removePagePrograms,
} from '../../../../../testing/page-in-process';
import type { QueryAnswer } from '../../../platform/host-requests';
import { Thread } from '../../models/thread';
import { DatabaseChangeRecord } from '../database-change-record';

let page: PageInProcess;
let engine: ModelDatabase;

beforeAll(async () => {
  page = await PageInProcess.open();
  engine = new ModelDatabase(page.folder);
  engine.persist(...['a', 'b', 'c'].map(id => new Thread({ id, subject: 'read now' })));
});
afterAll(async () => {
  engine.close();
  await page.close();
  await removePagePrograms();
});

it('takes what the page has asked already, until something changes, and notes what to ask next time', async () => {
  const answers = new Map<string, Promise<QueryAnswer>>();
  window.quenbyFirstAnswers = answers;
  const { DatabaseStore } = await import('../database-store');
  const query = (id: string) => DatabaseStore.find<Thread>(Thread, id);
  const subject = async (id: string) => (await query(id))!.subject;
  const readAhead = (id: string): QueryAnswer => ({
    result: [{ data: JSON.stringify(new Thread({ id, subject: 'read ahead' })) }],
    milliseconds: 1,
  });
  answers.set(query('a').sql(), Promise.resolve(readAhead('a')));
  answers.set(query('b').sql(), Promise.reject(new Error('The reader ended unexpectedly')));
  answers.set(query('c').sql(), Promise.resolve(readAhead('c')));

  expect(await subject('a')).toBe('read ahead');
  expect(await subject('b')).toBe('read now');
  DatabaseStore.trigger(
    new DatabaseChangeRecord({
      type: 'persist',
      objectClass: 'Folder',
      objects: [],
      objectsRawJSON: [],
    }),
  );
  expect(await subject('c')).toBe('read now');

  for (const id of ['d', 'e', 'f', 'g', 'h', 'i']) await query(id);
  await eventually(async () => {
    const noted = JSON.parse(await readFile(`${page.folder}/first-queries.json`, 'utf8'));
    expect(noted).toEqual(['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'].map(id => query(id).sql()));
  });
});

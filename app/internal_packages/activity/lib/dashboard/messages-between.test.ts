import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { ModelDatabase } from '../../../../../testing/model-database';
import { PageInProcess, removePagePrograms } from '../../../../../testing/page-in-process';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/flux/stores/database-store')),
  ...(await import('../../../../src/flux/models/message')),
}));

let page: PageInProcess;
let database: ModelDatabase;
beforeAll(async () => {
  page = await PageInProcess.open();
  const { Message } = await import('../../../../src/flux/models/message');
  database = new ModelDatabase(page.folder);
  const seconds = [
    0,
    ...Array.from({ length: 1300 }, (_, index) => 1 + Math.floor(index / 650)),
    9,
  ];
  const messages = seconds.map(
    (second, index) =>
      new Message({
        ...{ id: `m${index}`, threadId: 't', accountId: index % 2 ? 'ann' : 'eve' },
        ...{ date: new Date(second * 1000), draft: index === 5 },
      }),
  );
  const elsewhere = new Message({ id: 'x', accountId: 'old', threadId: 't', date: new Date(1000) });
  database.persist(...messages, elsewhere);
});
afterAll(async () => {
  database.close();
  await page.close();
  await removePagePrograms();
});

const span = { accountIds: ['ann', 'eve'], startDate: new Date(0), endDate: new Date(9900) };

it('takes every message between the ends once, however many share a second', async () => {
  const { messagesBetween } = await import('./messages-between');
  const ids: string[] = [];
  for await (const messages of messagesBetween(span, new AbortController().signal)) {
    ids.push(...messages.map(({ id }) => id));
  }
  expect(ids).toHaveLength(1299);
  expect(new Set(ids).size).toBe(1299);
});

it('goes no further once it is stopped', async () => {
  const { messagesBetween } = await import('./messages-between');
  const stop = new AbortController();
  let chunks = 0;
  for await (const _ of messagesBetween(span, stop.signal)) {
    chunks += 1;
    stop.abort();
  }
  expect(chunks).toBe(1);
});

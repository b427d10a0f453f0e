import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';
import { replicaIn } from '../../../../testing/replica-in-process';
import type { BrowserDatabase } from '../browser-database';

/** What the service answers, by the end of the address. A line that is no text breaks the connection. */
let answers: Record<string, readonly (object | null)[]>;
const asked: string[] = [];
vi.mock('../../platform/http-client', () => ({
  async fetchFromAnywhere(url: string) {
    const name = new URL(url).href.replace(/.*\/mail\/a\//, '');
    asked.push(name);
    if (name === 'head') return Response.json({ cursor: '50' });
    const lines = [...answers[name]!];
    const body = new ReadableStream({
      pull(controller) {
        const line = lines.shift();
        if (line) controller.enqueue(new TextEncoder().encode(`${JSON.stringify(line)}\n`));
        else if (line === null) controller.error(new TypeError('network error'));
        else controller.close();
      },
    });
    return new Response(body);
  },
}));

let page: PageInProcess;
let database: ModelDatabase;
let replica: BrowserDatabase;
let snapshot: typeof import('./snapshot');

beforeAll(async () => {
  page = await PageInProcess.open();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.stubGlobal('localStorage', { getItem: () => '{"token":"secret"}' });
  database = new ModelDatabase(page.folder);
  replica = replicaIn(database);
  snapshot = await import('./snapshot');
});
beforeEach(() => {
  asked.length = 0;
  database.sqlite.exec('DELETE FROM Thread; DELETE FROM _quenby_meta');
});
afterAll(async () => {
  database.close();
  await page.close();
  await removePagePrograms();
});

const threads = (...ids: string[]) => ({
  ...{ type: 'persist', modelClass: 'Thread' },
  modelJSONs: ids.map(id => ({ id, aid: 'a', __cls: 'Thread', folders: [], labels: [] })),
});
const progress = (after: string) => ({ type: 'snapshot-progress', after });
const end = (cursor: string) => ({ type: 'snapshot-end', cursor });
const marker = () => snapshot.unfinishedBootstrap(replica, 'a');
const read = async () => snapshot.bootstrapFromSnapshot(replica, 'a', await marker());
const stored = () => database.sqlite.prepare('SELECT id FROM Thread ORDER BY id').pluck().all();

it('goes on behind what is stored when the connection was lost', async () => {
  answers = {
    snapshot: [threads('1', '2'), progress('x/2'), threads('3'), null],
    'snapshot?after=x%2F2': [threads('3', '4'), progress('4')],
    'snapshot?after=4': [threads('5'), end('40')],
  };
  expect(await read()).toBeNull();
  expect(stored()).toEqual(['1', '2', '3']);
  expect(await marker()).toBe('x/2');
  expect(await read()).toBe('40');
  expect(stored()).toEqual(['1', '2', '3', '4', '5']);
  await snapshot.finishBootstrap(replica, 'a', '40');
  expect(await marker()).toBeNull();
});

it('begins anew when the service has forgotten how far it was', async () => {
  answers = {
    'snapshot?after=old': [threads('1'), end('1000050')],
    snapshot: [threads('1', '2'), end('45')],
  };
  database.sqlite.exec("INSERT INTO _quenby_meta VALUES ('snapshot.after.a', 'old')");
  expect(await read()).toBe('45');
  expect(asked).toEqual(['snapshot?after=old', 'head', 'snapshot']);
});

it('leaves out an object that nobody can store, and no other', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const faulty = { ...threads(), modelJSONs: [...threads('1').modelJSONs, null] };
  answers = { snapshot: [faulty, threads('2', '3'), progress('3'), end('45')] };
  expect(await read()).toBe('45');
  expect(stored()).toEqual(['1', '2', '3']);
  expect(await marker()).toBe('3');
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});

it('does not take an empty answer for an empty mailbox', async () => {
  answers = { snapshot: [end('45')] };
  expect(await read()).toBeNull();
});

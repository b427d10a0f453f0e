/*
 * Checks how a window's live queries are shared, fed and ended. The pool's sources are bare
 * announcements, so a case plays the database by calling change() with the record that persist()
 * returns, and queues a task by calling queueTask() or queueTasks(). Reads and the pool's cleanup
 * finish later, hence the waits on answers(), whereas results already held and optimistic removals
 * reach callbacks at once.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { announcement, type Announcement } from '../announcement';
import { Folder } from './folder';
import { Label } from './label';
import { Model } from './model';
import { ModelQuery } from './query';
import { QuerySubscription, type ChangeRecord } from './query-subscription';
import { SubscriptionPool } from './query-subscription-pool';
import { Thread } from './thread';

class ChangeFolderTask extends Model {}
class ChangeLabelsTask extends Model {}

const { categories } = Thread.attributes;
const inbox = new Folder({ id: 'inbox' });
const archive = new Folder({ id: 'archive' });
const work = new Label({ id: 'work' });
const thread = new Thread({ id: 'a', folders: [inbox], labels: [work] });

let database: ModelDatabase;
let pool: SubscriptionPool;
let change: Announcement<[ChangeRecord]>;
let queueTask: Announcement<[Model]>;
let queueTasks: Announcement<[readonly Model[]]>;

beforeEach(() => {
  database = new ModelDatabase();
  database.persist(thread);
  change = announcement();
  queueTask = announcement();
  queueTasks = announcement();
  pool = new SubscriptionPool({ database: change, queueTask, queueTasks, inDevMode: () => true });
});
afterEach(() => {
  database.close();
  vi.restoreAllMocks();
});

const answers = () => new Promise(resolve => setTimeout(resolve, 5));
const threadsIn = (...ids: string[]) =>
  new ModelQuery(Thread, database).where(ids.map(id => categories.contains(id)));

describe('sharing', () => {
  it('reads once for all who ask the same, until the last has left', async () => {
    const query = threadsIn('inbox');
    const [first, second, third] = [vi.fn(), vi.fn(), vi.fn()];
    const leaveFirst = pool.add(query, first);
    // A clone is another object with the same SQL text, and the text is the pool's key.
    const leaveSecond = pool.add(query.clone(), second);
    await answers();
    leaveFirst();
    change(database.persist(new Thread({ id: 'b', folders: [inbox] })));
    await answers();
    expect([first, second].map(callback => callback.mock.calls.length)).toEqual([1, 2]);

    const reads = database.log.length;
    leaveSecond();
    // Added before the cleanup timer of 1 ms fires, so the check finds a callback and the query
    // lives on; third gets the held result without a read. After leaveThird() the wait lets the
    // cleanup delete it, and the next add() has to read afresh: that is the one read counted at
    // the end.
    const leaveThird = pool.add(query, third);
    expect(third).toHaveBeenCalledOnce();
    await answers();
    leaveThird();
    await answers();
    pool.add(query, third);
    expect(third).toHaveBeenCalledOnce();
    await answers();
    expect(database.log.length).toBe(reads + 1);
  });

  it('replaces a private live query of the same name', async () => {
    const [first, second] = [vi.fn(), vi.fn()];
    for (const callback of [first, second]) {
      const live = new QuerySubscription(threadsIn('inbox'), { initialModels: [thread] });
      pool.addPrivateSubscription('thread-list', live, callback);
    }
    // Both live queries delivered their initial thread on being added. The second then took over
    // the key, so the change reaches it alone and the calls stand at 1 and 2.
    change(database.persist(thread));
    await answers();
    expect([first, second].map(callback => callback.mock.calls.length)).toEqual([1, 2]);
  });
});

it('finds out what has changed while nobody told it', async () => {
  const subjects: unknown[] = [];
  pool.add(threadsIn('inbox'), threads => subjects.push(threads.map(({ subject }) => subject)));
  await answers();
  // The record goes nowhere, as if the window had missed the change, so the new subject can only
  // come from readAgain().
  database.persist(new Thread({ id: 'a', folders: [inbox], subject: 'New' }));
  pool.readAgain();
  await answers();
  expect(subjects).toEqual([[undefined], ['New']]);
});

describe('a queued task', () => {
  const move = { threadIds: ['a'], previousFolder: inbox, folder: archive };
  const relabel = { threadIds: ['a'], labelsToRemove: [work], labelsToAdd: [] };

  // The callback gets one thread at first, and then an empty list if the task takes it out. A move
  // to a folder that the list also asks for takes nothing away, nor does an object of another
  // class with the same members.
  it.each<[string, Model, string[], boolean]>([
    ['moves out of the list', task(ChangeFolderTask, move), ['inbox'], true],
    ['moves within the list', task(ChangeFolderTask, move), ['inbox', 'archive'], false],
    ['is undone', task(ChangeFolderTask, { ...move, isUndo: true }), ['inbox'], false],
    [
      'moves from several folders',
      task(ChangeFolderTask, { ...move, previousFolder: null }),
      ['inbox'],
      false,
    ],
    ['takes the label of the list', task(ChangeLabelsTask, relabel), ['work'], true],
    [
      'gives a label of the list',
      task(ChangeLabelsTask, { ...relabel, labelsToAdd: [null, inbox] }),
      ['work', 'inbox'],
      false,
    ],
    ['does something else', task(Model, move), ['inbox'], false],
  ])('that %s', (_case, queued, shown, isRemoved) => {
    const counts: number[] = [];
    const live = new QuerySubscription(threadsIn(...shown), { initialModels: [thread] });
    pool.addPrivateSubscription('thread-list', live, threads => counts.push(threads.length));
    queueTasks([queued]);
    expect(counts).toEqual(isRemoved ? [1, 0] : [1]);
  });

  it('is queued although the removal fails', () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue();
    // Needed for the failure: with no live query the pool would not look at the undefined task.
    pool.add(threadsIn('inbox'), vi.fn());
    queueTask(undefined as never);
    expect(warn).toHaveBeenCalledWith(
      'QuerySubscriptionPool: optimistic removal failed for queueTask',
      expect.any(TypeError),
    );
  });

  function task(klass: typeof Model, members: object): Model {
    return Object.assign(new klass({ id: 'task' }), members);
  }
});

it('names the code that subscribed behind the observables', () => {
  const own = ['at pool.js', 'at observables.js'];
  const stack = [
    ...own,
    'at node_modules/rxjs/a.js',
    'at node_modules/rxjs/b.js',
    '1',
    '2',
    '3',
    '4',
    '5',
  ];
  // The two rxjs lines are skipped along with those above them, and four of the five behind them
  // are kept. Without an rxjs line the answer is empty.
  expect(pool._formatRegistrationPoint(stack.join('\n'))).toBe('1\n2\n3\n4');
  expect(pool._formatRegistrationPoint(own.join('\n'))).toBe('');
});

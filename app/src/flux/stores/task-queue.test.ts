/*
 * Follows tasks from the database into the queue, and from there to whoever waits for them or
 * looks for them. The part of the engine is played by report(), which writes a task and then
 * triggers the database store with the change. Page, database and queue are opened once for all
 * tests, so tasks left by one test count in the next, and the order of the tests matters.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { ModelDatabase } from '../../../../testing/model-database';
import { PageInProcess, eventually, removePagePrograms } from '../../../../testing/page-in-process';
import { DatabaseObjectRegistry } from '../../registries/database-object-registry';
import { Task, type TaskStatus } from '../tasks/task';
import { DatabaseChangeRecord } from './database-change-record';

class SendTask extends Task {
  /**
   * Derived from the id, so that a search by this field has one task to find.
   */
  get headerMessageId() {
    return `${this.id}@example.org`;
  }
}

let page: PageInProcess;
let engine: ModelDatabase;
let DatabaseStore: typeof import('./database-store').DatabaseStore;
let TaskQueue: typeof import('./task-queue').TaskQueue;

beforeAll(async () => {
  page = await PageInProcess.open();
  engine = new ModelDatabase(page.folder);
  DatabaseObjectRegistry.register('SendTask', () => SendTask);
  // Written before the queue is imported, so this task can't reach it through a change record.
  engine.persist(new SendTask({ id: 'old', accountId: 'a', status: 'cancelled' }));
  ({ DatabaseStore } = await import('./database-store'));
  ({ TaskQueue } = await import('./task-queue'));
  await new Promise<void>(resolve => TaskQueue.listen(resolve));
});
afterAll(async () => {
  engine.close();
  await page.close();
  await removePagePrograms();
});

/** The engine writes the task and tells of it. */
function report(id: string, status: TaskStatus) {
  const { objectClass, objects } = engine.persist(new SendTask({ id, accountId: 'a', status }));
  DatabaseStore.trigger(
    new DatabaseChangeRecord({ type: 'persist', objectClass, objects, objectsRawJSON: [] }),
  );
}

it('settles each wait with the task as the engine knows it', async () => {
  // This object is never written: report() makes another one with the same id, and the waits go by
  // that.
  const task = new SendTask({ id: 'new' });
  const reached: string[] = [];
  const note = (what: string) => (found: Task) => reached.push(`${what} ${found.status}`);
  void TaskQueue.waitForPerformLocal(task).then(note('performed'));
  void TaskQueue.waitForPerformRemote(task).then(note('over'));
  report('new', 'local');
  await eventually(() => expect(TaskQueue.queue()).toHaveLength(1));
  // Being in the queue as "local" isn't enough for either wait.
  expect(reached).toEqual([]);
  report('new', 'remote');
  await eventually(() => expect(reached).toHaveLength(1));
  expect(reached).toEqual(['performed remote']);
  report('new', 'complete');
  await eventually(() => expect(reached).toHaveLength(2));
  expect(reached).toEqual(['performed remote', 'over complete']);

  const known = await TaskQueue.waitForPerformLocal(task);
  expect(known).not.toBe(task);
  // A bare id will do, also for a task that was over before the queue began.
  expect(await TaskQueue.waitForPerformRemote({ id: 'old' })).toMatchObject({ id: 'old' });
});

it('finds tasks of a class by what they are about', async () => {
  report('b', 'remote');
  await eventually(() => expect(TaskQueue.queue()).toHaveLength(1));
  const ids = (tasks: readonly Task[]) => tasks.map(({ id }) => id).sort();
  expect(ids(TaskQueue.findTasks(SendTask))).toEqual(['b']);
  // The class may be given by name, and finished tasks show up when asked for.
  expect(ids(TaskQueue.findTasks('SendTask', {}, { includeCompleted: true }))).toEqual([
    ...['b', 'new', 'old'],
  ]);
  const about = { headerMessageId: 'old@example.org' };
  expect(ids(TaskQueue.findTasks(SendTask, about, { includeCompleted: true }))).toEqual(['old']);
  expect(TaskQueue.findTasks(SendTask, task => task.status === 'local')).toEqual([]);
  // The base class finds nothing although b extends it.
  expect(TaskQueue.findTasks(Task)).toEqual([]);
});

it('updates at once, and then once for a burst', async () => {
  // Lets the updates of the tests above run out, so that the first report meets a quiet queue.
  await new Promise(resolve => setTimeout(resolve, 200));
  const updates: number[] = [];
  const stop = TaskQueue.listen(() => updates.push(TaskQueue.queue().length));
  for (const id of ['c', 'd', 'e']) {
    report(id, 'remote');
    await new Promise(resolve => setTimeout(resolve, 30));
  }
  await eventually(() => expect(updates).toHaveLength(2));
  // The task b of the test above is still running: with c that makes 2 at once, and d and e arrive
  // together in the second update, which makes 4.
  expect(updates).toEqual([2, 4]);
  stop();
});

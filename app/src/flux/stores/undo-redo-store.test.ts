/*
 * Drives the undo store through the real actions and looks at what it queues in return. A listener
 * on queueTasks collects the tasks as plain JSON, so a test typically empties that list, calls
 * undo or redo, and compares what has arrived since. Stubs of window and AppEnv make this the main
 * window. The store hears the same actions that the tests send, whether they play a view or
 * another window.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { Task } from '../tasks/task';

let Actions: typeof import('../actions').Actions;
let UndoRedoStore: typeof import('./undo-redo-store').UndoRedoStore;
let star: (threadId: string, more?: object) => Task;
/** What the sync engine would get: thread, star, and whether it is an undo. */
const queued: unknown[] = [];

beforeEach(async () => {
  // The stacks live in an instance made when the module loads, so without new modules the steps of
  // one test could be undone in the next.
  vi.resetModules();
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('AppEnv', {
    config: { get: () => undefined, onDidChange() {} },
    inSpecMode: () => true,
    isMainWindow: () => true,
  });
  ({ Actions } = await import('../actions'));
  ({ UndoRedoStore } = await import('./undo-redo-store'));
  const { ChangeStarredTask } = await import('../tasks/change-starred-task');
  star = (id, more) => new ChangeStarredTask({ threadIds: [id], starred: true, ...more });
  queued.length = 0;
  // The round trip through JSON keeps each task as it was when it was queued, whatever happens to
  // the object later.
  Actions.queueTasks.listen(tasks =>
    queued.push(...tasks.map(task => JSON.parse(JSON.stringify(task)))),
  );
});

const mostRecent = () => UndoRedoStore.getMostRecent()?.description;

it('takes back what was queued together, and does it again', () => {
  Actions.queueTasks([star('a'), star('b', { starred: false })]);
  expect(mostRecent()).toBe('Starred, Unstarred');
  queued.length = 0;
  UndoRedoStore.undo();
  expect(queued).toMatchObject([
    { threadIds: ['a'], starred: false, isUndo: true },
    { threadIds: ['b'], starred: true, isUndo: true },
  ]);
  expect(mostRecent()).toBeUndefined();

  queued.length = 0;
  UndoRedoStore.redo();
  expect(queued).toMatchObject([{ starred: true }, { starred: false }]);
  expect(queued).not.toContainEqual(expect.objectContaining({ isUndo: true }));
  expect(mostRecent()).toBe('Starred, Unstarred');
  UndoRedoStore.undo();
  UndoRedoStore.undo();
  // Two tasks come from the redo and two from the first undo; the second undo finds an empty stack
  // and queues nothing.
  expect(queued).toHaveLength(4);
  // The engine knows by these what to take back.
  const [again, , undo] = queued as { id: string; undoneTaskId?: string }[];
  // Redo queued copies with ids of their own, so the undo has to name the copy and not the task
  // that was queued at first.
  expect(undo!.undoneTaskId).toBe(again!.id);
});

it('says once what was done in several accounts', () => {
  const work = star('c', { threadIds: ['c', 'd'], accountId: 'work' });
  Actions.queueTasks([star('a'), work, star('b', { starred: false })]);
  // Threads a, c and d make three, whichever account they belong to, while the single unstarred
  // thread gets no number.
  expect(mostRecent()).toBe('Starred 3 threads, Unstarred');
  // One conversation takes several tasks, too.
  Actions.queueTasks([star('a', { threadIds: ['a'] }), star('b', { threadIds: ['a'] })]);
  expect(mostRecent()).toBe('Starred');
});

it('keeps what can be redone until something new can be undone', () => {
  Actions.queueTask(star('a'));
  UndoRedoStore.undo();
  // One task that cannot be undone keeps the whole block off the undo stack, and then the redo
  // stack is not emptied either. The empty list below has the same effect.
  Actions.queueTasks([star('b'), star('c', { canBeUndone: false })]);
  Actions.queueTasks([]);
  UndoRedoStore.redo();
  expect(mostRecent()).toBe('Starred');
  UndoRedoStore.undo();
  Actions.queueTask(star('d'));
  queued.length = 0;
  UndoRedoStore.redo();
  expect(queued).toEqual([]);
});

it('offers no longer to take back what another window has taken back', () => {
  const [earlier, later] = [star('a'), star('b')];
  Actions.queueTask(earlier);
  Actions.queueTask(later);
  // Built by hand instead of by the store's undo(), so that the store hears it the way it hears
  // the undo of another window.
  const undo = Object.assign(later.createUndoTask(), { isUndo: true, undoneTaskId: later.id });
  Actions.queueTasks([undo]);
  expect(mostRecent()).toBeUndefined();
  queued.length = 0;
  UndoRedoStore.undo();
  // The block of b was taken out of the middle of the bookkeeping, so the next step back is a.
  expect(queued).toMatchObject([{ threadIds: ['a'], isUndo: true }]);
});

it('forgets what was done long ago', () => {
  for (let step = 0; step < 600; step += 1) Actions.queueTask(star(`${step}`));
  queued.length = 0;
  for (let step = 0; step < 600; step += 1) UndoRedoStore.undo();
  // Of the steps 0 to 599 the first hundred were dropped. 500 undos have an effect, the last of
  // them on step 100, and the other hundred find nothing.
  expect(queued).toHaveLength(500);
  expect(queued.at(-1)).toMatchObject({ threadIds: ['100'] });
});

it('no longer says that something was done when the mail server has refused it', async () => {
  const { DatabaseStore } = await import('./database-store');
  const { DatabaseChangeRecord } = await import('./database-change-record');
  const end = (task: Task | undefined, error?: object) => {
    const objects = [Object.assign(task!, { status: 'complete', error })];
    DatabaseStore.trigger(
      new DatabaseChangeRecord({
        type: 'persist',
        objectClass: 'Task',
        objects,
        objectsRawJSON: [],
      }),
    );
  };
  const [earlier, later] = [star('a'), star('b')];
  Actions.queueTask(earlier);
  Actions.queueTask(later);
  // Just the block that was queued last matters here: a failure of the earlier one leaves the
  // description standing.
  end(earlier, { key: 'no-right' });
  end(later);
  expect(mostRecent()).toBe('Starred');
  end(later, { key: 'no-right' });
  expect(mostRecent()).toBeUndefined();
});

it('goes on recording after a task was refused', () => {
  Actions.queueTask(star('a'));
  // The error passes through queueTasks into undo(). If the store did not reset its queueing flag
  // on the way out, it would take the next star for its own task and not record it.
  const stop = Actions.queueTasks.listen(() => {
    throw new Error('No such account');
  });
  expect(() => UndoRedoStore.undo()).toThrow('No such account');
  stop();
  Actions.queueTask(star('b'));
  expect(mostRecent()).toBe('Starred');
});

it('never sends a message again that was recalled, here or in another window', async () => {
  const { Message } = await import('../models/message');
  const { SyncbackMetadataTask } = await import('../tasks/syncback-metadata-task');
  const task = SyncbackMetadataTask.forSaving({
    model: new Message({ id: 'draft', accountId: 'a', headerMessageId: 'h' }),
    pluginId: 'send-later',
    value: { expiration: new Date(Date.now() + 5000), isUndoSend: true },
    undoValue: { expiration: null, isUndoSend: true },
  });
  // Both were made in the other window, and got here as JSON.
  Actions.queueUndoOnlyTask(new SyncbackMetadataTask().fromJSON(task.toJSON()));
  const recall = Object.assign(task.createUndoTask(), { isUndo: true });
  Actions.queueTasks([new SyncbackMetadataTask().fromJSON(recall.toJSON())]);
  queued.length = 0;
  // The first undo queues the recall. The second finds nothing, as the other window's recall was
  // not recorded as a step, and redo finds nothing, as a sent message is not kept for redoing.
  UndoRedoStore.undo();
  UndoRedoStore.undo();
  UndoRedoStore.redo();
  expect(queued).toMatchObject([{ value: { expiration: null }, isUndo: true }]);

  // And it does not pretend to recall what has left.
  Actions.queueUndoOnlyTask(task);
  // The message was due five seconds ahead, so six seconds later undo drops the step without
  // queueing a recall.
  vi.useFakeTimers({ now: Date.now() + 6000 });
  queued.length = 0;
  UndoRedoStore.undo();
  expect(queued).toEqual([]);

  // On a busy computer it may still be there after its moment.
  const { endHold, noteNews } = await import('./drafts/departures');
  for (const isThere of [true, false]) {
    noteNews('h', 'sent in closing window');
    if (!isThere) endHold('h', 'leaves');
    Actions.queueUndoOnlyTask(task);
    UndoRedoStore.undo();
    // While the message is held, undo still recalls it after its moment; once the hold has ended
    // it does not. Here splice(0) also empties the list for the next round.
    expect(queued.splice(0)).toHaveLength(isThere ? 1 : 0);
  }
  vi.useRealTimers();
});

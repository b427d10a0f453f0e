/*
 * Archives the same thread twice through the task queue, first while its account is refused and
 * then while it is in order. A live query on the inbox records how many threads it shows after
 * each change, which tells whether the move took effect locally.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { DraftBed } from '../../../../testing/draft-bed';
import { eventually } from '../../../../testing/page-in-process';

let bed: DraftBed;
beforeAll(async () => {
  bed = await DraftBed.open();
});
afterAll(() => bed.close());

it('keeps mail in its list, and offers no undo, when its account turns the task away', async () => {
  const { Actions, DatabaseStore, Thread } = bed.modules;
  const { QuerySubscriptionPool } = await import('./query-subscription-pool');
  const { UndoRedoStore } = await import('./undo-redo-store');
  const { ChangeFolderTask } = await import('../tasks/change-folder-task');
  const { Folder } = await import('../models/folder');
  const [inbox, archive] = ['inbox', 'archive'].map(
    id => new Folder({ id, accountId: 'home', path: id }),
  );
  bed.mail.persist(new Thread({ id: 't', accountId: 'home', folders: [inbox] }));
  const shown: number[] = [];
  QuerySubscriptionPool.add(
    DatabaseStore.findAll(Thread, [Thread.attributes.categories.contains('inbox')]),
    threads => shown.push(threads.length),
  );
  await eventually(() => expect(shown).toEqual([1]));
  const archiveIt = () => {
    const move = { threadIds: ['t'], accountId: 'home', previousFolder: inbox, folder: archive };
    Actions.queueTasks([new ChangeFolderTask(move)]);
  };

  Actions.updateAccount('home', { syncState: 'invalid' } as never);
  archiveIt();
  // Nothing is awaited after queueing, so the list and the undo entry must be settled within the
  // call. A refused task adds no entry to shown; the accepted one empties the inbox, giving 1,
  // then 0.
  expect([shown, UndoRedoStore.getMostRecent()]).toEqual([[1], null]);
  Actions.updateAccount('home', { syncState: 'ok' } as never);
  archiveIt();
  expect([shown, UndoRedoStore.getMostRecent()]).toEqual([[1, 0], expect.anything()]);
});

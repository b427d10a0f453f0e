/*
 * Checks, through queued tasks and a change of mailbox, which ids the store keeps and when it
 * tells its listeners.
 */
import { expect, it, vi } from 'vitest';
import { Actions } from '../actions';
import { ChangeFolderTask } from '../tasks/change-folder-task';
import { ChangeStarredTask } from '../tasks/change-starred-task';
import { ChangeUnreadTask } from '../tasks/change-unread-task';
import { RecentlyReadStore } from './recently-read-store';

const read = (...threadIds: string[]) => new ChangeUnreadTask({ threadIds, unread: false });

it('keeps what was just read until it moves or the person looks elsewhere', () => {
  const triggered = vi.fn();
  RecentlyReadStore.listen(triggered);
  Actions.queueTask(read('a'));
  // Although b is read after it is moved, the move wins: a, b and c are gathered first, then b is
  // filtered out.
  Actions.queueTasks([new ChangeFolderTask({ threadIds: ['b'] }), read('b', 'c')]);
  Actions.queueTask(new ChangeStarredTask({ threadIds: ['a'] }));
  expect(RecentlyReadStore.ids).toEqual(['a', 'c']);
  // Starring is neither reading nor moving, so it triggers nothing.
  expect(triggered).toHaveBeenCalledTimes(2);
  Actions.focusMailboxPerspective(null);
  expect(RecentlyReadStore.ids).toEqual([]);
});

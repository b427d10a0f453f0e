import { AccountStore, Actions, ChangeUnreadTask, WorkspaceStore } from 'quenby-exports';
import { ThreadListDataSource } from './thread-list-data-source';
import { ThreadListStore } from './thread-list-store';

/** The sync engine does one task at a stretch, and nobody else can change mail meanwhile. */
const MOST_AT_ONCE = 1000;

/** All that the list stands for: a large folder is never loaded as a whole, and groups can be closed. */
export async function markAllAsRead(): Promise<void> {
  const rows = ThreadListStore.dataSource();
  if (!(rows instanceof ThreadListDataSource)) return;
  const sheet = WorkspaceStore.topSheet();
  const tasks: ChangeUnreadTask[] = [];
  for (const accountId of AccountStore.accountIds()) {
    const threadIds = await rows.unreadIds(accountId);
    while (threadIds.length > 0) {
      const some = threadIds.splice(0, MOST_AT_ONCE);
      const source = 'Toolbar Button: Thread List';
      tasks.push(new ChangeUnreadTask({ accountId, threadIds: some, unread: false, source }));
    }
  }
  if (tasks.length === 0) return;
  Actions.queueTasks(tasks);
  // The person may have opened something else while a large folder was read.
  if (WorkspaceStore.topSheet() === sheet) Actions.popSheet();
}

import { QuenbyStore } from '../../global/quenby-store';
import { Actions } from '../actions';
import { ChangeFolderTask } from '../tasks/change-folder-task';
import { ChangeLabelsTask } from '../tasks/change-labels-task';
import { ChangeUnreadTask } from '../tasks/change-unread-task';
import type { Task } from '../tasks/task';

/** Of a long list that is marked as read, more than anybody sees: queries name all of them. */
const MOST_AT_ONCE = 500;

/**
 * Conversations that the person has just read. A list of unread mail goes on showing them until the
 * person looks at another mailbox: they would otherwise be gone in the moment of opening them.
 */
class RecentlyReadStoreClass extends QuenbyStore {
  ids: readonly string[] = [];

  constructor() {
    super();
    this.listenTo(Actions.focusMailboxPerspective, () => {
      this.ids = [];
      this.trigger();
    });
    this.listenTo(Actions.queueTasks, this.follow);
    this.listenTo(Actions.queueTask, task => this.follow([task]));
  }

  private follow(tasks: readonly Task[]): void {
    const read = tasks.filter(task => task instanceof ChangeUnreadTask);
    const moved = tasks.filter(
      task => task instanceof ChangeLabelsTask || task instanceof ChangeFolderTask,
    );
    if (read.length === 0 && moved.length === 0) return;
    const gone = new Set(moved.flatMap(({ threadIds }) => threadIds));
    const added = read.flatMap(({ threadIds }) => threadIds).slice(0, MOST_AT_ONCE);
    this.ids = [...this.ids, ...added].filter(id => !gone.has(id));
    this.trigger();
  }
}

export const RecentlyReadStore = new RecentlyReadStoreClass();

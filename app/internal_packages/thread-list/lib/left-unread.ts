import { Actions, ChangeUnreadTask, threadIdOfRow, type Task } from 'quenby-exports';
import type { ThreadListItem } from './thread-list-item';

/** They are saved with the window. What was marked on another device and read there stays among them. */
const MOST = 500;

/**
 * Knows what the person has marked as unread, to come back to it. The list must not open it by itself: it would
 * count as read from then on.
 */
export function followMarkedUnread(): () => void {
  const follow = (tasks: readonly Task[]) => {
    for (const task of tasks) {
      if (!(task instanceof ChangeUnreadTask)) continue;
      const others = markedUnread().filter(id => !task.threadIds.includes(id));
      const marked = task.unread ? [...others, ...task.threadIds] : others;
      AppEnv.savedState.markedUnread = marked.slice(-MOST);
    }
  };
  const endings = [
    Actions.queueTasks.listen(follow),
    Actions.queueTask.listen(task => follow([task])),
  ];
  return () => endings.forEach(end => end());
}

export function isLeftUnread({ id, unread }: ThreadListItem): boolean {
  return unread && markedUnread().includes(threadIdOfRow(id));
}

const markedUnread = (): readonly string[] => AppEnv.savedState.markedUnread ?? [];

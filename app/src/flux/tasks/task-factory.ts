/**
 * The tasks for what people do with conversations, one for each account. An account that lacks the
 * folder for it gets none. Callers queue the whole list at once, so that it is undone at once.
 */
import { Label } from '../models/label';
import { Thread } from '../models/thread';
import { CategoryStore } from '../stores/category-store';
import { ChangeFolderTask } from './change-folder-task';
import { ChangeLabelsTask } from './change-labels-task';
import { ChangeStarredTask } from './change-starred-task';
import { ChangeUnreadTask } from './change-unread-task';
import type { Task } from './task';

interface Gesture {
  readonly threads: readonly Thread[];
  /** Where it was made, such as "Toolbar Button: Thread List". */
  readonly source?: string;
}

interface UnreadGesture extends Gesture {
  readonly canBeUndone?: boolean;
}

/** Has the tasks made account by account, in the order in which the threads name these. */
export function tasksForThreadsByAccountId<T extends Task>(
  threads: readonly Thread[],
  tasksFor: (threads: readonly Thread[], accountId: string) => T | readonly T[] | null | undefined,
): T[] {
  const byAccount = new Map<string, Thread[]>();
  for (const thread of threads) {
    if (!(thread instanceof Thread)) {
      throw new Error('tasksForThreadsByAccountId: `threads` must be instances of Thread');
    }
    const known = byAccount.get(thread.accountId);
    if (known) known.push(thread);
    else byAccount.set(thread.accountId, [thread]);
  }
  return [...byAccount].flatMap(([accountId, own]) => tasksFor(own, accountId) ?? []);
}

export function tasksForMarkingAsSpam({ threads, source }: Gesture): ChangeFolderTask[] {
  return tasksForThreadsByAccountId(threads, (own, accountId) => {
    const folder = CategoryStore.getSpamCategory(accountId);
    return folder && new ChangeFolderTask({ threads: own, source, folder });
  });
}

export function tasksForMarkingNotSpam({ threads, source }: Gesture): ChangeFolderTask[] {
  return tasksForThreadsByAccountId(threads, (own, accountId) => {
    const inbox = CategoryStore.getInboxCategory(accountId);
    const folder = inbox instanceof Label ? CategoryStore.getAllMailCategory(accountId) : inbox;
    return folder && new ChangeFolderTask({ threads: own, source, folder });
  });
}

export function tasksForArchiving({
  threads,
  source,
}: Gesture): (ChangeFolderTask | ChangeLabelsTask)[] {
  return tasksForThreadsByAccountId<ChangeFolderTask | ChangeLabelsTask>(
    threads,
    (own, accountId) => {
      const inbox = CategoryStore.getInboxCategory(accountId);
      if (inbox instanceof Label) {
        const labels = { labelsToAdd: [], labelsToRemove: [inbox] };
        return new ChangeLabelsTask({ threads: own, source, ...labels });
      }
      const folder = CategoryStore.getArchiveCategory(accountId);
      return folder && new ChangeFolderTask({ threads: own, source, folder });
    },
  );
}

export function tasksForMovingToTrash({ threads, source }: Gesture): ChangeFolderTask[] {
  return tasksForThreadsByAccountId(threads, (own, accountId) => {
    const folder = CategoryStore.getTrashCategory(accountId);
    return folder && new ChangeFolderTask({ threads: own, source, folder });
  });
}

/** Marks all of them read, or all unread when none of them is. */
export function tasksForInvertingUnread(gesture: UnreadGesture): ChangeUnreadTask[] {
  const unread = gesture.threads.every(thread => thread.unread === false);
  return tasksForSettingUnread({ ...gesture, unread });
}

export function tasksForSettingUnread({
  threads,
  ...change
}: UnreadGesture & { readonly unread: boolean }): ChangeUnreadTask[] {
  return tasksForThreadsByAccountId(
    threads,
    own => new ChangeUnreadTask({ threads: own, ...change }),
  );
}

/** Stars all of them, or takes the stars away when there are any. */
export function tasksForInvertingStarred({ threads, source }: Gesture): ChangeStarredTask[] {
  const starred = threads.every(thread => thread.starred === false);
  return tasksForThreadsByAccountId(
    threads,
    own => new ChangeStarredTask({ threads: own, source, starred }),
  );
}

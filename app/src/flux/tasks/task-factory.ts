/**
 * The tasks for what people do with conversations, one for each account. An account that lacks the
 * folder for it gets none. Callers queue the whole list at once, so that it is undone at once.
 */
import type { Category } from '../models/category';
import { Folder } from '../models/folder';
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

interface MovingGesture extends Gesture {
  /** Where it was made. What this mailbox does not show of a conversation stays where it is. */
  readonly from?: { categories(): readonly Category[] };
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

/** For conversations of one account. */
export function taskForMovingTo(
  folder: Category,
  { threads, source, from }: MovingGesture,
): ChangeFolderTask {
  const isLeft = (shown: Category) =>
    shown instanceof Folder &&
    shown.id !== folder.id &&
    threads.every(({ folders }) => folders.some(({ id }) => id === shown.id));
  const previousFolder = from?.categories().find(isLeft);
  return new ChangeFolderTask({ threads, source, folder, previousFolder });
}

export function tasksForMarkingAsSpam(gesture: MovingGesture): ChangeFolderTask[] {
  return tasksForThreadsByAccountId(gesture.threads, (threads, accountId) => {
    const folder = CategoryStore.getSpamCategory(accountId);
    return folder && taskForMovingTo(folder, { ...gesture, threads });
  });
}

export function tasksForMarkingNotSpam({ threads: all, source }: Gesture): ChangeFolderTask[] {
  return tasksForThreadsByAccountId(all, (threads, accountId) => {
    const inbox = CategoryStore.getInboxCategory(accountId);
    const folder = inbox instanceof Label ? CategoryStore.getAllMailCategory(accountId) : inbox;
    const spam = CategoryStore.getSpamCategory(accountId);
    const from = { categories: () => (spam ? [spam] : []) };
    return folder && taskForMovingTo(folder, { threads, source, from });
  });
}

export function tasksForArchiving(gesture: MovingGesture): (ChangeFolderTask | ChangeLabelsTask)[] {
  return tasksForThreadsByAccountId<ChangeFolderTask | ChangeLabelsTask>(
    gesture.threads,
    (threads, accountId) => {
      const inbox = CategoryStore.getInboxCategory(accountId);
      if (inbox instanceof Label) {
        const labels = { labelsToAdd: [], labelsToRemove: [inbox] };
        return new ChangeLabelsTask({ threads, source: gesture.source, ...labels });
      }
      const folder = CategoryStore.getArchiveCategory(accountId);
      return folder && taskForMovingTo(folder, { ...gesture, threads });
    },
  );
}

export function tasksForMovingToTrash(gesture: MovingGesture): ChangeFolderTask[] {
  return tasksForThreadsByAccountId(gesture.threads, (threads, accountId) => {
    const folder = CategoryStore.getTrashCategory(accountId);
    return folder && taskForMovingTo(folder, { ...gesture, threads });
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

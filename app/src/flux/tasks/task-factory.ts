/**
 * The tasks for what people do with conversations, one for each account. An account that lacks the
 * folder for it gets none. Callers queue the whole list at once, so that it is undone at once.
 */
import { isOwnFolderOfGmail } from '../../utils/gmail-folders';
import { isOutOfTheWay } from '../../utils/out-of-the-way';
import type { Category } from '../models/category';
import { Folder } from '../models/folder';
import { Label } from '../models/label';
import { Thread } from '../models/thread';
import { CategoryStore } from '../stores/category-store';
import { ChangeFolderTask, folderLeft } from './change-folder-task';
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
  /** Where it was made. What lies in other folders than those in view there stays where it is. */
  readonly from?: { categoriesInView(): readonly Category[] };
}

interface UnreadGesture extends Gesture {
  readonly canBeUndone?: boolean;
}

/** Whoever archives what they see there means that, and nothing of its conversation in the inbox. */
const WAITING: ReadonlySet<string> = new Set(['snoozed', 'spam', 'trash']);

/** Has the tasks made account by account, in the order in which the threads name these. */
export function tasksForThreadsByAccountId<T extends Task>(
  threads: readonly Thread[],
  tasksFor: (threads: readonly Thread[], accountId: string) => T | readonly T[] | null | undefined,
): T[] {
  if (!threads.every(thread => thread instanceof Thread)) {
    throw new Error('tasksForThreadsByAccountId: `threads` must be instances of Thread');
  }
  const byAccount = grouped(threads, ({ accountId }) => accountId);
  return [...byAccount].flatMap(([accountId, own]) => tasksFor(own, accountId) ?? []);
}

function grouped<Key>(threads: readonly Thread[], keyOf: (thread: Thread) => Key) {
  const groups = new Map<Key, Thread[]>();
  for (const thread of threads) {
    const key = keyOf(thread);
    const known = groups.get(key);
    if (known) known.push(thread);
    else groups.set(key, [thread]);
  }
  return groups;
}

/**
 * For conversations of one account. A task can take them out of one folder only, and put them back there: those
 * that leave the same folder get a task of their own. What lies in the target alone of all folders in view stays.
 */
export function tasksForMovingTo(
  folder: Category,
  { threads, from, ...change }: MovingGesture & Partial<ChangeFolderTask>,
): ChangeFolderTask[] {
  const inView = (from?.categoriesInView() ?? []).filter(shown => shown instanceof Folder);
  const placesOf = new Map(
    threads.map(thread => {
      const ids = new Set(thread.folders?.map(({ id }) => id));
      return [thread, inView.filter(({ id }) => ids.has(id))];
    }),
  );
  const isLeft = (thread: Thread, shown: Folder) => {
    const left = placesOf.get(thread)!.filter(({ id }) => id !== folder.id);
    // The first of other moves takes all of the conversation along.
    return isOutOfTheWay(folder)
      ? left.includes(shown)
      : folderLeft({ folders: left }, folder) === shown;
  };
  const seen = inView.map(previousFolder => ({
    previousFolder,
    threads: threads.filter(thread => isLeft(thread, previousFolder)),
  }));
  const unseen = threads.filter(thread => placesOf.get(thread)!.length === 0);
  const guessed = grouped(unseen, thread => folderLeft(thread, folder)?.id);
  return [
    ...seen.filter(move => move.threads.length > 0),
    ...[...guessed.values()].map(own => ({ threads: own })),
  ].map(move => new ChangeFolderTask({ ...change, ...move, folder }));
}

export function tasksForMarkingAsSpam(gesture: MovingGesture): ChangeFolderTask[] {
  return tasksForThreadsByAccountId(gesture.threads, (threads, accountId) => {
    const folder = CategoryStore.getSpamCategory(accountId);
    return folder && tasksForMovingTo(folder, { ...gesture, threads });
  });
}

export function tasksForMarkingNotSpam({ threads: all, source }: Gesture): ChangeFolderTask[] {
  return tasksForThreadsByAccountId(all, (threads, accountId) => {
    const inbox = CategoryStore.getInboxCategory(accountId);
    const folder = inbox instanceof Label ? CategoryStore.getAllMailCategory(accountId) : inbox;
    const spam = CategoryStore.getSpamCategory(accountId);
    const from = { categoriesInView: () => (spam ? [spam] : []) };
    return folder && tasksForMovingTo(folder, { threads, source, from });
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
      if (!folder) return null;
      if (!inbox || !isOwnFolderOfGmail(folder)) {
        return tasksForMovingTo(folder, { ...gesture, threads });
      }
      const inView = gesture.from?.categoriesInView() ?? [];
      const waiting = inView.filter(({ role }) => WAITING.has(role));
      const isWaiting = (thread: Thread) => liesIn(thread, waiting);
      // There it means to take mail out of the inbox, also in the list of a label that it goes on to have.
      const isNew = (thread: Thread) => !isWaiting(thread) && liesIn(thread, [inbox]);
      const inInbox = { ...gesture, from: { categoriesInView: () => [inbox] } };
      // Its row stays in that list, and whoever presses again must not take the label off.
      const isDone = (thread: Thread) => !isWaiting(thread) && liesIn(thread, inView);
      const others = threads.filter(thread => !isNew(thread) && !isDone(thread));
      return [
        ...tasksForMovingTo(folder, { ...inInbox, threads: threads.filter(isNew) }),
        ...tasksForMovingTo(folder, { ...gesture, threads: others }),
      ];
    },
  );
}

function liesIn({ folders = [] }: Thread, places: readonly Category[]): boolean {
  return folders.some(({ id }) => places.some(place => place.id === id));
}

export function tasksForMovingToTrash(gesture: MovingGesture): ChangeFolderTask[] {
  return tasksForThreadsByAccountId(gesture.threads, (threads, accountId) => {
    const folder = CategoryStore.getTrashCategory(accountId);
    return folder && tasksForMovingTo(folder, { ...gesture, threads });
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

import {
  ChangeFolderTask,
  ChangeLabelsTask,
  ChangeStarredTask,
  ExtensionRegistry,
  FocusedPerspectiveStore,
  PopoverStore,
  type Task,
} from 'quenby-exports';
import { queueTasks } from './queue-tasks';
import { snoozeSwipe } from './snooze-swipe';
import { isClosedGroup, type ThreadListItem } from './thread-list-item';

type SwipeDone = (rowWillDisappear?: boolean) => void;

/** The look of a row, and what swiping it does. */
export function rowProperties(item: ThreadListItem) {
  // Its first conversation would be archived, unseen.
  if (isClosedGroup(item)) return { className: classesOf(item) };
  return {
    className: classesOf(item),
    shouldEnableSwipe: () =>
      !AppEnv.config.get('core.reading.swipeDisabled') && tasksForSwiping(item).length > 0,
    onSwipeRightClass: () => swipeClass(tasksForSwiping(item)[0]),
    onSwipeRight(done: SwipeDone) {
      const tasks = tasksForSwiping(item);
      if (tasks.length === 0) {
        done(false);
        return;
      }
      PopoverStore.closeUnlessUnsaved();
      queueTasks(() => tasks);
      done(true);
    },
    ...snoozeSwipe(item),
  };
}

function classesOf(item: ThreadListItem): string {
  const fromExtensions = ExtensionRegistry.ThreadList.extensions().map(extension =>
    extension.cssClassNamesForThreadListItem?.(item),
  );
  return [item.unread && 'unread', ...fromExtensions].filter(Boolean).join(' ');
}

function tasksForSwiping(item: ThreadListItem): Task[] {
  return FocusedPerspectiveStore.current().tasksForRemovingItems([item], 'Swipe');
}

/** Says what will happen to the row. */
function swipeClass(task: Task | undefined): string | null {
  if (!task) return null;
  if (task instanceof ChangeStarredTask) return 'swipe-unstar';
  if (task instanceof ChangeFolderTask) return `swipe-${task.folder.name}`;
  return task instanceof ChangeLabelsTask ? 'swipe-archive' : 'swipe-remove';
}

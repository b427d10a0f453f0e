/*
 * Draws the icon of a list row and queues a task that inverts the star when it is clicked. The
 * icon's look comes from CSS classes alone: those of extensions first, then the star, then the
 * read and answered state.
 */
import { Actions, ExtensionRegistry, TaskFactory, localized } from 'quenby-exports';
import { memo, type MouseEvent } from 'react';
import { answerOf } from './answered';
import type { ThreadListItem } from './thread-list-item';

interface ThreadListIconProps {
  readonly thread?: ThreadListItem | null;
}

/** Shows the state of a conversation, and stars it. */
function Icon({ thread }: ThreadListIconProps) {
  const toggleStar = (event: MouseEvent) => {
    // Keeps the click from the handlers of the elements around the icon.
    event.stopPropagation();
    if (!thread) return;
    const source = 'Thread List Icon';
    Actions.queueTasks(TaskFactory.tasksForInvertingStarred({ threads: [thread], source }));
  };
  return (
    <div
      // Only for the pointer. Screen readers would name it after every row, which says itself what is starred.
      aria-hidden
      className={`thread-icon ${iconClasses(thread)}`}
      title={thread?.starred ? localized('Unstar') : localized('Star')}
      onClick={toggleStar}
    />
  );
}

/**
 * Compared by identity: a thread changed in place would not be drawn again, only a new object is.
 */
export const ThreadListIcon = Object.assign(
  memo(Icon, (former, next) => former.thread === next.thread),
  { displayName: 'ThreadListIcon' },
);

function iconClasses(thread: ThreadListIconProps['thread']): string {
  if (!thread) return 'thread-icon-star-on-hover';
  const fromExtensions = ExtensionRegistry.ThreadList.extensions()
    .map(extension => extension.cssClassNamesForThreadListIcon?.(thread) ?? '')
    .join(' ')
    .trim();
  // Any class from an extension replaces the built-in ones, the star included.
  if (fromExtensions) return fromExtensions;
  if (thread.starred) return 'thread-icon-star';
  // Unread hides an answer. A read thread without one gets thread-icon-none.
  const state = thread.unread ? 'unread' : (answerOf(thread.__messages) ?? 'none');
  return `thread-icon-${state} thread-icon-star-on-hover`;
}

import { Actions, ExtensionRegistry, TaskFactory, localized } from 'quenby-exports';
import { pressable } from 'quenby-component-kit';
import { memo, type SyntheticEvent } from 'react';
import { answerOf } from './answered';
import type { ThreadListItem } from './thread-list-item';

interface ThreadListIconProps {
  readonly thread?: ThreadListItem | null;
}

/** Shows the state of a conversation, and stars it. */
function Icon({ thread }: ThreadListIconProps) {
  const label = thread?.starred ? localized('Unstar') : localized('Star');
  const toggleStar = (event: SyntheticEvent) => {
    event.stopPropagation();
    if (!thread) return;
    const source = 'Thread List Icon';
    Actions.queueTasks(TaskFactory.tasksForInvertingStarred({ threads: [thread], source }));
  };
  return (
    <div
      {...pressable(toggleStar)}
      tabIndex={-1}
      className={`thread-icon ${iconClasses(thread)}`}
      title={label}
      aria-label={label}
      aria-pressed={Boolean(thread?.starred)}
    />
  );
}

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
  if (fromExtensions) return fromExtensions;
  if (thread.starred) return 'thread-icon-star';
  const state = thread.unread ? 'unread' : (answerOf(thread.__messages) ?? 'none');
  return `thread-icon-${state} thread-icon-star-on-hover`;
}

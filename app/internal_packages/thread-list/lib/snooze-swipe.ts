import {
  Actions,
  ComponentRegistry,
  FocusedPerspectiveStore,
  PopoverStore,
  type Thread,
} from 'quenby-exports';
import type { SwipeActions } from 'quenby-component-kit';
import { createElement, type ComponentType } from 'react';
import { conversationOf, type ThreadListItem } from './thread-list-item';

/** What a feature asks when a row is swiped to the left. */
type SwipePopover = ComponentType<{
  readonly threads: readonly Thread[];
  readonly swipeCallback: (willSnooze: boolean) => void;
}>;

/** None outside an inbox, or while nobody can snooze. */
export function snoozeSwipe(item: ThreadListItem): SwipeActions {
  const role = 'ThreadList:SwipeLeftPopover';
  const [popover] = ComponentRegistry.findComponentsMatching({ role });
  if (!popover || !FocusedPerspectiveStore.current().isInbox()) return {};
  return {
    onSwipeLeftClass: 'swipe-snooze',
    onSwipeCenter: () => PopoverStore.closeUnlessUnsaved(),
    onSwipeLeft(done) {
      const row = document.querySelector(`[data-item-id="${CSS.escape(item.id)}"]`);
      if (!row) {
        done(false);
        return;
      }
      const threads = [conversationOf(item)];
      Actions.openPopover(
        createElement(popover as unknown as SwipePopover, { threads, swipeCallback: done }),
        {
          originRect: row.getBoundingClientRect(),
          direction: 'right',
          fallbackDirection: 'down',
        },
      );
    },
  };
}

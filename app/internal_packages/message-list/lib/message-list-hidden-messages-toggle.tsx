import { useSyncExternalStore } from 'react';
import { pressable } from 'quenby-component-kit';
import {
  Actions,
  FocusedPerspectiveStore,
  MessageStore,
  areOnlyHidden,
  localized,
} from 'quenby-exports';

/** Tells how many messages of the conversation are left out here, and offers to show them. */
export default function MessageListHiddenMessagesToggle() {
  const count = useSyncExternalStore(
    update => MessageStore.listen(update),
    () => MessageStore.numberOfHiddenItems(),
  );
  if (count === 0) return <span />;
  const isAmongHidden = areOnlyHidden(FocusedPerspectiveStore.current().categoriesInView());
  return (
    <div className="show-hidden-messages">
      {isAmongHidden ? elsewhere(count) : inTrashOrSpam(count)}
      <a {...pressable(() => Actions.toggleHiddenMessages())}>{localized('Show all messages')}</a>
    </div>
  );
}
MessageListHiddenMessagesToggle.displayName = 'MessageListHiddenMessagesToggle';

function elsewhere(count: number): string {
  return count > 1
    ? localized('There are %@ more messages in this thread that are not in spam or trash.', count)
    : localized('There is one more message in this thread that is not in spam or trash.');
}

function inTrashOrSpam(count: number): string {
  return count > 1
    ? localized(
        '%@ messages in this thread are hidden because they were moved to trash or spam.',
        count,
      )
    : localized('One message in this thread is hidden because it was moved to trash or spam.');
}

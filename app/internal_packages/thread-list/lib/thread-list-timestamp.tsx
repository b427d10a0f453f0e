import { useSetting } from 'quenby-component-kit';
import { DateUtils, localized, type Message, type Thread } from 'quenby-exports';
import { shownDateOf } from './shown-date';
import { messageTime } from './sub-row';

export function ThreadListTimestamp({ thread }: { readonly thread: Thread }) {
  useSetting('core.workspace.use24HourClock');
  const date = shownDateOf(thread);
  return (
    <span className="timestamp">
      <bdi>{date ? DateUtils.listTimeString(date) : localized('No Date')}</bdi>
    </span>
  );
}
ThreadListTimestamp.displayName = 'ThreadListTimestamp';
ThreadListTimestamp.containerRequired = false;

/** Of the row of a single message. */
export function SubRowTimestamp({ message }: { readonly message: Message }) {
  useSetting('core.workspace.use24HourClock');
  return (
    <span className="timestamp">
      <bdi>{messageTime(message)}</bdi>
    </span>
  );
}

/*
 * Writes the time of a list row, either for a whole conversation or for a single message in it.
 */
import { useWrittenDates } from 'quenby-component-kit';
import { DateUtils, localized, type Message, type Thread } from 'quenby-exports';
import { shownDateOf } from './shown-date';
import { messageTime } from './sub-row';

export function ThreadListTimestamp({ thread }: { readonly thread: Thread }) {
  useWrittenDates();
  const date = shownDateOf(thread);
  // The bdi element keeps the direction of the date apart from that of the text around it. A
  // conversation without a date says so in words.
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
  useWrittenDates();
  return (
    <span className="timestamp">
      <bdi>{messageTime(message)}</bdi>
    </span>
  );
}

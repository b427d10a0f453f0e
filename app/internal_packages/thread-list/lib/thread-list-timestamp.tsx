import { DateUtils, localized, type Thread } from 'quenby-exports';
import { shownDateOf } from './shown-date';

export function ThreadListTimestamp({ thread }: { readonly thread: Thread }) {
  const date = shownDateOf(thread);
  return (
    <span className="timestamp">
      {date ? DateUtils.listTimeString(date) : localized('No Date')}
    </span>
  );
}
ThreadListTimestamp.displayName = 'ThreadListTimestamp';
ThreadListTimestamp.containerRequired = false;

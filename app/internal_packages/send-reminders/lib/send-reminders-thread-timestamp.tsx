import { DateUtils, FocusedPerspectiveStore, localized, type Thread } from 'quenby-exports';
import { RetinaImg, usePassingTime, useStores } from 'quenby-component-kit';
import type { ComponentType } from 'react';
import { reminderOf } from './reminder-metadata';

interface ThreadTimestampProps {
  readonly thread: Thread;
  /** What stands there otherwise. */
  readonly fallback?: ComponentType<{ readonly thread: Thread }>;
}

/** In the list of reminders: when each is due. */
export function SendRemindersThreadTimestamp(props: ThreadTimestampProps) {
  const { thread, fallback: Fallback } = props;
  const isInReminders = useStores(
    [FocusedPerspectiveStore],
    () => 'isReminders' in FocusedPerspectiveStore.current(),
  );
  const date = isInReminders && reminderOf(thread)?.expiration;
  if (!date) return Fallback ? <Fallback {...props} /> : null;
  return <TimeLeft date={date} />;
}
SendRemindersThreadTimestamp.displayName = 'SendRemindersThreadTimestamp';
SendRemindersThreadTimestamp.containerRequired = false;

function TimeLeft({ date }: { readonly date: Date }) {
  const distance = usePassingTime(() => DateUtils.distanceInWords(date));
  return (
    <span
      className="timestamp send-reminders-time"
      title={localized('Reminder set for %@ from now', distance)}
    >
      <RetinaImg name="ic-timestamp-reminder.png" mode={RetinaImg.Mode.ContentIsMask} />
      {DateUtils.relativeTimeString(date)}
    </span>
  );
}

import { localized, type Message, type Thread } from 'quenby-exports';
import { RetinaImg } from 'quenby-component-kit';
import { reminderOf } from './reminder-metadata';

interface MessageHeaderProps {
  readonly thread: Thread;
  readonly message: Message;
}

/** On the message that nobody has answered: why the conversation is back. */
export function NotificationExplanationMessageHeader({ thread, message }: MessageHeaderProps) {
  const reminder = reminderOf(thread);
  if (!reminder?.shouldNotify) return null;
  if (reminder.sentHeaderMessageId !== message.headerMessageId) return null;
  return (
    <div
      className="send-reminders-header"
      title={localized('This thread was brought back to the top of your inbox as a reminder')}
    >
      <RetinaImg name="ic-timestamp-reminder.png" mode={RetinaImg.Mode.ContentIsMask} />
      <span>{localized('Reminder')}</span>
    </div>
  );
}
NotificationExplanationMessageHeader.displayName = 'NotificationExplanationMessageHeader';
NotificationExplanationMessageHeader.containerRequired = false;

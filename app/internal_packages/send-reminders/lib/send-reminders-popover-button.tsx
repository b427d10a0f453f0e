import { Actions, DatabaseStore, Message, localized, type Thread } from 'quenby-exports';
import { RetinaImg } from 'quenby-component-kit';
import type { MouseEvent } from 'react';
import { reminderDateFor, updateReminderMetadata } from './reminder-metadata';
import { SendRemindersPopover } from './send-reminders-popover';
import { lastReplyTimestampOf } from './send-reminders-store';

/** Chooses when to remind if nobody answers in a conversation. */
export function SendRemindersPopoverButton({ thread }: { readonly thread: Thread }) {
  const date = reminderDateFor(thread);
  const open = (event: MouseEvent<HTMLElement>) => {
    event.stopPropagation();
    Actions.openPopover(
      <SendRemindersPopover
        reminderDate={date}
        onRemind={chosen => void setReminder(thread, chosen)}
        onCancelReminder={() => void setReminder(thread, null)}
      />,
      { originRect: event.currentTarget.getBoundingClientRect(), direction: 'down' },
    );
  };
  const title = date ? localized('Edit Reminder') : localized('Set Reminder');
  return (
    <button
      type="button"
      className="btn btn-toolbar send-reminders-toolbar-button"
      tabIndex={-1}
      title={title}
      aria-label={title}
      onClick={open}
    >
      <RetinaImg
        name="ic-toolbar-native-reminder.png"
        mode={RetinaImg.Mode.ContentIsMask}
        aria-hidden
      />
    </button>
  );
}
SendRemindersPopoverButton.displayName = 'SendRemindersPopoverButton';
SendRemindersPopoverButton.containerRequired = false;

async function setReminder(thread: Thread, expiration: Date | null): Promise<void> {
  Actions.closePopover();
  if (!expiration) {
    await updateReminderMetadata(thread, {});
    return;
  }
  const messages = await DatabaseStore.findAll(Message, { threadId: thread.id });
  const latest = messages
    .filter(message => message.isFromMe())
    .reduce<Message | null>((last, one) => (last && last.date > one.date ? last : one), null);
  await updateReminderMetadata(thread, {
    expiration,
    shouldNotify: false,
    sentHeaderMessageId: latest?.headerMessageId ?? null,
    lastReplyTimestamp: lastReplyTimestampOf(thread),
  });
}

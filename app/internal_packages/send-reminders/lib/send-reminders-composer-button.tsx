import {
  Actions,
  DateUtils,
  localized,
  type DraftEditingSession,
  type EditedDraft,
} from 'quenby-exports';
import { RetinaImg } from 'quenby-component-kit';
import type { MouseEvent } from 'react';
import { reminderDateFor, updateDraftReminderMetadata } from './reminder-metadata';
import { SendRemindersPopover } from './send-reminders-popover';

interface SendRemindersComposerButtonProps {
  readonly draft: EditedDraft;
  readonly session: DraftEditingSession;
}

/** Chooses, while a message is written, when to remind if nobody answers it. */
export function SendRemindersComposerButton({ draft, session }: SendRemindersComposerButtonProps) {
  const date = reminderDateFor(draft);
  const setReminder = (expiration: Date | null) => {
    const { headerMessageId: sentHeaderMessageId } = draft;
    void updateDraftReminderMetadata(session, { expiration, sentHeaderMessageId });
    Actions.closePopover();
  };
  const open = ({ currentTarget }: MouseEvent<HTMLElement>) =>
    Actions.openPopover(
      <SendRemindersPopover
        reminderDate={date}
        onRemind={setReminder}
        onCancelReminder={() => setReminder(null)}
      />,
      { originRect: currentTarget.getBoundingClientRect(), direction: 'up' },
    );
  return (
    <button
      type="button"
      className={`btn btn-toolbar btn-send-reminder ${date ? 'btn-enabled' : ''}`}
      title={
        date
          ? localized('Reminder set for %@ from now', DateUtils.distanceInWords(date))
          : localized('Set Reminder')
      }
      onClick={open}
    >
      <RetinaImg name="icon-composer-reminders.png" mode={RetinaImg.Mode.ContentIsMask} />
      <RetinaImg name="icon-composer-dropdown.png" mode={RetinaImg.Mode.ContentIsMask} />
    </button>
  );
}
SendRemindersComposerButton.displayName = 'SendRemindersComposerButton';
SendRemindersComposerButton.containerRequired = false;

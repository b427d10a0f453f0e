import {
  Actions,
  DateUtils,
  PoppedOutDrafts,
  SendSchedules,
  localized,
  type DraftEditingSession,
  type EditedDraft,
} from 'quenby-exports';
import { RetinaImg, usePassingTime } from 'quenby-component-kit';
import { useState, type MouseEvent } from 'react';
import { scheduleDraft, unscheduleDraft } from './schedule-draft';
import { SendLaterPopover } from './send-later-popover';

interface SendLaterButtonProps {
  readonly draft: EditedDraft;
  readonly session: DraftEditingSession;
  /** Tells the person what is missing. */
  readonly isValidDraft: () => Promise<boolean>;
}

/** Lets the person choose when the draft leaves. */
export function SendLaterButton({ draft, session, isValidDraft }: SendLaterButtonProps) {
  const [isSaving, setSaving] = useState(false);
  const date = SendSchedules.scheduleOf(draft)?.expiration ?? null;
  const remainingTime = usePassingTime(() => (date ? whenItLeaves(date) : ''));

  const change = async (save: () => Promise<unknown>) => {
    setSaving(true);
    try {
      return await save();
    } catch (error) {
      void AppEnv.showErrorDialog((error as Error).message);
      return false;
    } finally {
      setSaving(false);
    }
  };
  const onAssignSendLaterDate = async (chosen: Date) => {
    if (!(await isValidDraft())) return;
    Actions.closePopover();
    if (isSameSecond(chosen, date)) return;
    const isScheduled = await change(() => scheduleDraft(session, chosen));
    if (!isScheduled) return;
    // There is nothing more to do.
    if (AppEnv.isComposerWindow()) AppEnv.close();
    else PoppedOutDrafts.setDraftPoppedOut(draft.headerMessageId, false);
  };
  const onCancelSendLater = () => {
    Actions.closePopover();
    void change(() => unscheduleDraft(session));
  };
  const open = ({ currentTarget }: MouseEvent<HTMLElement>) =>
    Actions.openPopover(
      <SendLaterPopover
        sendLaterDate={date}
        onAssignSendLaterDate={chosen => void onAssignSendLaterDate(chosen)}
        onCancelSendLater={onCancelSendLater}
      />,
      { originRect: currentTarget.getBoundingClientRect(), direction: 'up' },
    );

  if (isSaving) {
    return (
      <button
        type="button"
        className="btn btn-toolbar btn-send-later"
        title={localized('Saving send date...')}
      >
        <RetinaImg
          name="inline-loading-spinner.gif"
          mode={RetinaImg.Mode.ContentPreserve}
          style={{ width: 14, height: 14 }}
        />
      </button>
    );
  }
  return (
    <button
      type="button"
      className={`btn btn-toolbar btn-send-later ${date ? 'btn-enabled' : ''}`}
      title={`${localized('Send Later')}…`}
      onClick={open}
    >
      <RetinaImg name="icon-composer-sendlater.png" mode={RetinaImg.Mode.ContentIsMask} />
      {date && <span>{remainingTime}</span>}
      <RetinaImg name="icon-composer-dropdown.png" mode={RetinaImg.Mode.ContentIsMask} />
    </button>
  );
}
SendLaterButton.displayName = 'SendLaterButton';
SendLaterButton.containerRequired = false;

function whenItLeaves(date: Date): string {
  if (date.getTime() <= Date.now()) return localized('Sending now');
  return localized('Sending in %@', DateUtils.distanceInWords(date));
}

/** Schedules are kept in whole seconds. */
function isSameSecond(one: Date, other: Date | null): boolean {
  return other !== null && Math.round(one.getTime() / 1000) === Math.round(+other / 1000);
}

import { DateUtils, localized, withColon } from 'quenby-exports';
import { DatePickerPopover } from 'quenby-component-kit';

interface SendLaterPopoverProps {
  /** None when the draft is not scheduled. */
  readonly sendLaterDate: Date | null;
  readonly onAssignSendLaterDate: (date: Date, label: string) => void;
  readonly onCancelSendLater: () => void;
}

/** Offers the times at which a draft can leave. */
export function SendLaterPopover({
  sendLaterDate,
  onAssignSendLaterDate,
  onCancelSendLater,
}: SendLaterPopoverProps) {
  const unschedule = (
    <>
      <div className="divider" />
      <div className="section">
        <button type="button" className="btn btn-cancel" onClick={onCancelSendLater}>
          {localized('Unschedule Send')}
        </button>
      </div>
    </>
  );
  return (
    <DatePickerPopover
      className="send-later-popover"
      header={<span>{withColon(localized('Send Later'))}</span>}
      dateOptions={{
        [localized('In 1 hour')]: DateUtils.in1Hour,
        [localized('In 2 hours')]: DateUtils.in2Hours,
        [localized('Later Today')]: DateUtils.laterToday,
        [localized('Tomorrow Morning')]: DateUtils.tomorrow,
        [localized('Tomorrow Evening')]: DateUtils.tomorrowEvening,
        [localized('This Weekend')]: DateUtils.thisWeekend,
        [localized('Next Week')]: DateUtils.nextWeek,
      }}
      footer={sendLaterDate && unschedule}
      onSelectDate={onAssignSendLaterDate}
    />
  );
}
SendLaterPopover.displayName = 'SendLaterPopover';

import { DateUtils, localized, withColon } from 'quenby-exports';
import { DatePickerPopover } from 'quenby-component-kit';

interface SendRemindersPopoverProps {
  /** None when nothing is to be reminded of. */
  readonly reminderDate: Date | null;
  readonly onRemind: (date: Date) => void;
  readonly onCancelReminder: () => void;
}

/** Offers the times by which somebody should have answered. */
export function SendRemindersPopover({
  reminderDate,
  onRemind,
  onCancelReminder,
}: SendRemindersPopoverProps) {
  const header = (
    <>
      <div>{withColon(localized('Remind me if no one replies'))}</div>
      {reminderDate && <CurrentReminder date={reminderDate} />}
    </>
  );
  const clear = (
    <>
      <div className="divider" />
      <div className="section">
        <button type="button" className="btn btn-cancel" onClick={onCancelReminder}>
          {localized('Clear reminder')}
        </button>
      </div>
    </>
  );
  return (
    <DatePickerPopover
      className="send-reminders-popover"
      header={header}
      dateOptions={{
        [localized('In 3 Hours')]: () => DateUtils.minutesFromNow(180),
        [localized('Tomorrow Morning')]: DateUtils.tomorrow,
        [localized('Tomorrow Evening')]: DateUtils.tomorrowEvening,
        [localized('In 3 Days')]: () => DateUtils.hoursFromNow(72),
        [localized('In 1 Week')]: () => DateUtils.weeksFromNow(1),
        [localized('In 2 Weeks')]: () => DateUtils.weeksFromNow(2),
        [localized('In a Month')]: () => DateUtils.monthsFromNow(1),
      }}
      footer={reminderDate && clear}
      onSelectDate={onRemind}
    />
  );
}
SendRemindersPopover.displayName = 'SendRemindersPopover';

function CurrentReminder({ date }: { readonly date: Date }) {
  return (
    <div className="current-reminder">
      {localized('This thread will come back to the top of your inbox if nobody replies by:')}{' '}
      <strong>{DateUtils.format(date, DateUtils.DATE_FORMAT_LONG_NO_YEAR)}</strong> (
      {DateUtils.relativeTimeString(date)})
    </div>
  );
}

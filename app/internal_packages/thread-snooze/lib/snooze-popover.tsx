import { Actions, DateUtils, localized, type Thread } from 'quenby-exports';
import { DateInput, RetinaImg } from 'quenby-component-kit';
import { useEffect, useRef } from 'react';
import { snoozeThreads } from './snooze-actions';

type Moment = ReturnType<typeof DateUtils.tomorrow>;

interface SnoozeChoice {
  readonly label: string;
  readonly icon: string;
  readonly date: Moment;
}

interface SnoozePopoverProps {
  readonly threads: readonly Thread[];
  /** Told when the popover goes away, with whether the conversations go too. */
  readonly swipeCallback?: (willSnooze: boolean) => void;
}

/** Asks until when conversations are to stay out of the inbox. */
export function SnoozePopover({ threads, swipeCallback }: SnoozePopoverProps) {
  const hasSnoozed = useRef(false);
  useEffect(() => () => swipeCallback?.(hasSnoozed.current), []);

  const snooze = (date: Moment, label: string) => {
    snoozeThreads(threads, DateUtils.format(DateUtils.utc(date))!, label);
    hasSnoozed.current = true;
    Actions.closePopover();
    Actions.popSheet();
  };
  const submit = (date: Moment | null, text: string) => {
    if (date) snooze(date, 'Custom');
    else void AppEnv.showErrorDialog(localized("Sorry, we can't parse %@ as a valid date.", text));
  };
  return (
    <div className="snooze-popover" tabIndex={-1}>
      <div className="choices">
        {choices().map(({ label, icon, date }) => (
          <button key={icon} onClick={() => snooze(date, label)}>
            <RetinaImg name={`ic-snoozepopover-${icon}.png`} mode={RetinaImg.Mode.ContentIsMask} />
            {label}
          </button>
        ))}
      </div>
      <DateInput
        className="snooze-input"
        dateFormat={DateUtils.DATE_FORMAT_LONG}
        onDateSubmitted={submit}
      />
    </div>
  );
}
SnoozePopover.displayName = 'SnoozePopover';

const choices = (): readonly SnoozeChoice[] => [
  { label: localized('Later Today'), icon: 'later', date: DateUtils.laterToday() },
  { label: localized('Tonight'), icon: 'tonight', date: DateUtils.tonight() },
  { label: localized('Tomorrow'), icon: 'tomorrow', date: DateUtils.tomorrow() },
  { label: localized('This Weekend'), icon: 'weekend', date: DateUtils.thisWeekend() },
  { label: localized('Next Week'), icon: 'week', date: DateUtils.nextWeek() },
  { label: localized('Next Month'), icon: 'month', date: DateUtils.nextMonth() },
];

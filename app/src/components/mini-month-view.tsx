/*
 * Draws a grid of six weeks around one month and passes on the day that is clicked. The month on
 * display is state of its own, so the arrows can leaf through months without changing the value.
 * When the value itself changes, the display jumps to its month. Names and the first day of the
 * week come from the current dayjs locale.
 */
import { useState, type MouseEvent } from 'react';
import { dayjs, type Dayjs } from '../dates/date-library';
import { LocalDateFormat } from '../dates/local-dates';
import { localized } from '../intl';
import { RetinaImg } from './retina-img';
import { useToday } from './use-passing-time';

interface MiniMonthViewProps {
  readonly value: Dayjs;
  /** With the beginning of the day that was clicked. */
  readonly onChange: (date: Dayjs) => void;
}

/** Every month fits, wherever it begins. */
const WEEKS = [0, 1, 2, 3, 4, 5];
/**
 * Offsets from the first column, not days of the week: the locale decides which weekday stands at
 * 0.
 */
const WEEKDAYS = [0, 1, 2, 3, 4, 5, 6];
/** Chinese writes the year first, and the month as a number. */
const monthTitle = new LocalDateFormat({ month: 'long', year: 'numeric' });

/** A month to choose a day from. */
export function MiniMonthView({ value, onChange }: MiniMonthViewProps) {
  const today = useToday();
  // Keeps the value next to the month, to notice when another one arrives. Leafing stores the
  // current value again, so it does not count as such a change.
  const [shown, setShown] = useState({ value, month: value.startOf('month') });
  // Compares the moments and not the objects, so a new object for the same time does not undo the
  // leafing.
  const isChanged = !shown.value.isSame(value);
  if (isChanged) setShown({ value, month: value.startOf('month') });
  // The state set just above is not yet visible in this pass, so the month is worked out here as
  // well.
  const month = isChanged ? value.startOf('month') : shown.month;

  const locale = dayjs.localeData();
  const firstWeekday = locale.firstDayOfWeek();
  // Begins with Sunday in every locale, so the legend shifts it. With Monday first, column 0 takes
  // name 1 and column 6 takes (6 + 1) % 7 = 0, Sunday.
  const weekdayNames = locale.weekdaysMin();
  // Goes back to the start of the week. If the month begins on a Wednesday (3) and weeks on Monday
  // (1), that is (3 - 1 + 7) % 7 = 2 days. Adding 7 keeps the result from being negative, as for a
  // Sunday: 6.
  const firstDay = month.subtract((month.day() - firstWeekday + 7) % 7, 'day');
  const turn = (step: 1 | -1) => () => setShown({ value, month: month.add(step, 'month') });
  const choose = ({ target }: MouseEvent) => {
    // One handler serves the whole grid. A click between the days finds no `data-unix` and does
    // nothing.
    const { unix } = (target as HTMLElement).dataset;
    if (unix) onChange(dayjs(Number(unix)));
  };
  const renderDay = (day: Dayjs) => {
    const classes = [
      'day',
      day.isSame(today, 'day') && 'today',
      day.isSame(value, 'day') && 'cur-day',
      day.isSame(month, 'month') && 'cur-month',
    ];
    // The attribute carries the start of the day in milliseconds, which `choose` turns back into a
    // date.
    return (
      <div
        key={day.valueOf()}
        className={classes.filter(Boolean).join(' ')}
        data-unix={day.valueOf()}
      >
        {day.date()}
      </div>
    );
  };
  return (
    <div className="mini-month-view">
      <div className="header">
        <MonthButton
          title={localized('Previous Month')}
          image="month-previous.png"
          onClick={turn(-1)}
        />
        <span className="month-title">{monthTitle.format(month.toDate())}</span>
        <MonthButton
          title={localized('Next Month [calendar]')}
          image="month-next.png"
          onClick={turn(1)}
        />
      </div>
      <div className="legend">
        {WEEKDAYS.map(day => (
          <span key={day} className="weekday">
            {weekdayNames[(day + firstWeekday) % 7]}
          </span>
        ))}
      </div>
      <div className="day-grid" onClick={choose}>
        {WEEKS.map(week => (
          <div key={week} className="week">
            {WEEKDAYS.map(day => renderDay(firstDay.add(week * 7 + day, 'day')))}
          </div>
        ))}
      </div>
    </div>
  );
}
MiniMonthView.displayName = 'MiniMonthView';

interface MonthButtonProps {
  readonly title: string;
  readonly image: string;
  readonly onClick: () => void;
}

/**
 * The picture has no text, so the title also serves as the name for screen readers.
 */
function MonthButton({ title, image, onClick }: MonthButtonProps) {
  return (
    <button
      type="button"
      className="btn btn-icon"
      title={title}
      aria-label={title}
      onClick={onClick}
    >
      <RetinaImg name={image} mode={RetinaImg.Mode.ContentIsMask} />
    </button>
  );
}

import { useContext, useState, type FocusEvent, type KeyboardEvent } from 'react';
import { DATE_FORMAT_llll_NO_TIME } from '../dates/date-formats';
import { dayjs, type Dayjs } from '../dates/date-library';
import { localized } from '../intl';
import { arrowKeys } from './arrow-keys';
import { MiniMonthView } from './mini-month-view';
import { TabGroupContext } from './tab-group-region';

interface DatePickerProps {
  /** Milliseconds since 1970. */
  readonly value?: number;
  /** With the instant, or with a text when there is a format. */
  readonly onChange?: (newValue: number | string) => void;
  readonly dateFormat?: string;
}

function daysByKey(key: string): number {
  const { back, onwards } = arrowKeys();
  return { [back]: -1, [onwards]: 1, ArrowUp: -7, ArrowDown: 7 }[key] ?? 0;
}

/** A day, which the arrow keys move, and its month while the field has the focus. */
export function DatePicker({ value, onChange, dateFormat }: DatePickerProps) {
  const [isFocused, setFocused] = useState(false);
  const [showsMonth, setShowsMonth] = useState(false);
  const group = useContext(TabGroupContext);
  const date = value === undefined ? null : dayjs(value);

  const change = (next: Dayjs) => onChange?.(dateFormat ? next.format(dateFormat) : next.valueOf());
  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    const { key, currentTarget } = event;
    const days = daysByKey(key);
    if (days && date) {
      setShowsMonth(true);
      change(date.add(days, 'day'));
    }
    if (key === 'Enter') group?.shiftFocus(1);
    if (key !== 'Escape' || !showsMonth) return;
    // Only the month is meant, not the form around it.
    event.stopPropagation();
    // One of the month's buttons may have had it.
    currentTarget.focus();
    setShowsMonth(false);
  };
  const choose = (day: Dayjs) => {
    // The month knows days only.
    change(date ? day.hour(date.hour()).minute(date.minute()).second(date.second()) : day);
    group?.shiftFocus(1);
  };
  const enter = () => {
    setFocused(true);
    setShowsMonth(true);
  };
  const leave = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (!currentTarget.contains(relatedTarget)) setFocused(false);
  };
  return (
    <div
      className="date-picker"
      // The arrows change it.
      role="spinbutton"
      aria-label={localized('Date')}
      aria-valuetext={date?.format(DATE_FORMAT_llll_NO_TIME)}
      tabIndex={0}
      onFocus={enter}
      onBlur={leave}
      onKeyDown={pressKey}
    >
      <div
        className={`day-text${isFocused ? ' focused' : ''}`}
        onMouseDown={() => setShowsMonth(true)}
      >
        {date ? date.format(DATE_FORMAT_llll_NO_TIME) : localized('Click to set date')}
      </div>
      {isFocused && showsMonth && date && (
        <div className="mini-month-view-wrap">
          <MiniMonthView value={date} onChange={choose} />
        </div>
      )}
    </div>
  );
}
DatePicker.displayName = 'DatePicker';

import {
  Actions,
  DateUtils,
  createCalendarEvent,
  editableCalendarsSoon,
  isComposing,
  localized,
  showNoEditableCalendarsError,
} from 'quenby-exports';
import { useEffect, useState, type KeyboardEvent } from 'react';
import { getDisabledCalendars } from './core/disabled-calendars';

/** Of which no event was made yet. The box closes when somebody looks up the day in the calendar or in their mail. */
let unfinishedPhrase: string | null = null;

/** Makes an event from what the person types, such as "Lunch with Ann tomorrow at 1pm". */
export function QuickEventPopover() {
  const [phrase, setPhrase] = useState(unfinishedPhrase);
  useEffect(() => void (unfinishedPhrase = phrase), [phrase]);
  const reading = phrase === null ? null : DateUtils.parseDateString(phrase, true);
  const pressKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || isComposing(event.nativeEvent) || !phrase) return;
    event.stopPropagation();
    // The button has the focus again by the time the key would press something.
    event.preventDefault();
    void createEvent(phrase);
    Actions.closePopover();
  };
  const write = (date: Parameters<typeof DateUtils.format>[0]) =>
    DateUtils.format(date, DateUtils.DATE_FORMAT_SHORT)!;
  return (
    <div className="quick-event-popover">
      <input
        type="text"
        tabIndex={0}
        placeholder={localized('Coffee next Monday at 9AM')}
        value={phrase ?? ''}
        // What was left there may be meant no more: the next letter takes its place.
        onFocus={event => event.target.select()}
        onChange={event => setPhrase(event.target.value)}
        onKeyDown={pressKey}
      />
      {reading && (
        <div className="quick-event-reading">
          <div>{localized('Title: %@', reading.leftoverText)}</div>
          <div>{localized('Start: %@', write(reading.start))}</div>
          <div>{localized('End: %@', write(reading.end))}</div>
        </div>
      )}
    </div>
  );
}

async function createEvent(phrase: string): Promise<void> {
  const { start, end, leftoverText } = DateUtils.parseDateString(phrase, true);
  const [calendar] = await editableCalendarsSoon(getDisabledCalendars());
  if (!calendar) {
    showNoEditableCalendarsError();
    return;
  }
  unfinishedPhrase = null;
  await createCalendarEvent({
    summary: leftoverText.trim(),
    isAllDay: false,
    // Nobody types seconds.
    start: start.startOf('minute').toDate(),
    end: end.startOf('minute').toDate(),
    calendarId: calendar.id,
    accountId: calendar.accountId,
  });
}

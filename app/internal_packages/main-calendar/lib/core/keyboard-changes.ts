import { CalendarView, type EventOccurrence } from 'quenby-exports';
import type { EventTimes, TimeOperation } from './event-changes';
import { dateOf, dayStart, sameTimeOn, unixOf } from './grid-days';

/** What the arrow keys make of a selected event. Times are in seconds since 1970. */

const QUARTER = 900;

export type ArrowDirection = 'up' | 'down' | 'left' | 'right';

/** Null where the key does nothing: whole days have no time of day, and months show none. */
export function timesAfterKey(
  event: EventOccurrence,
  view: CalendarView,
  operation: TimeOperation,
  direction: ArrowDirection,
): EventTimes | null {
  const isByTime = direction === 'up' || direction === 'down';
  const showsTime = view === CalendarView.DAY || view === CalendarView.WEEK;
  if (isByTime && (!showsTime || event.isAllDay)) return null;
  const sign = direction === 'up' || direction === 'left' ? -1 : 1;
  const step = (unix: number) =>
    isByTime ? unix + sign * QUARTER : unixOf(sameTimeOn(dateOf(unix), sign));
  const { start, end, isAllDay } = event;
  if (operation === 'move') return { start: step(start), end: step(end) };
  const shortest = isAllDay ? unixOf(dayStart(dateOf(start), 1)) : start + QUARTER;
  const resized = Math.max(step(end), shortest);
  return resized === end ? null : { start, end: resized };
}

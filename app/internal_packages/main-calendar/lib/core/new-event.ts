/*
 * Builds the event proposed for an empty spot, as a plain object that is not stored here. The kind
 * of place decides between a whole day, from midnight to midnight, and one hour from the nearest
 * half hour.
 */
import type { Calendar, EventOccurrence } from 'quenby-exports';
import { dateOf, dayStart, unixOf } from './grid-days';

const HOUR = 3600;

/** What a double click on an empty spot proposes. */
export function newEventAt(
  time: number,
  containerType: string | undefined,
  { id: calendarId, accountId }: Calendar,
): EventOccurrence {
  const isAllDay = containerType === 'all-day-area' || containerType === 'month-cell';
  const day = dateOf(time);
  // Adding 0.5 before rounding down gives the nearest half hour, with the middle going up: 36,840
  // becomes 36,000, and 36,900 becomes 37,800.
  const start = isAllDay ? unixOf(dayStart(day)) : Math.floor(time / (HOUR / 2) + 0.5) * (HOUR / 2);
  return {
    id: `__new_event_${Date.now()}`,
    accountId,
    calendarId,
    title: '',
    location: '',
    start,
    end: isAllDay ? unixOf(dayStart(day, 1)) : start + HOUR,
    isAllDay,
    description: '',
    isCancelled: false,
    isPending: false,
    isException: false,
    isRecurring: false,
    organizer: null,
    attendees: [],
  };
}

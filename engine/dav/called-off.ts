import { parseCalendar } from '../../app/src/icalendar/calendar-text';
import { findEvent } from '../../app/src/icalendar/edited-text';
import { datesInWindow, eventsOf, isException, ownDate } from '../../app/src/icalendar/event-dates';
import { addressOfPerson } from '../../app/src/icalendar/event-organizer';

/**
 * Whether somebody is still not to come, so that a cancellation holds: the person may have brought the
 * meeting back meanwhile, or invited them again.
 *
 * @param shown the event as the person's calendar has it; undefined when it is gone
 */
export function isCalledOffFor(
  address: string,
  cancellation: string,
  shown: string | undefined,
): boolean {
  if (shown === undefined) return true;
  const { event: cancelled } = findEvent(cancellation);
  const date = cancelled && isException(cancelled) ? ownDate(cancelled)?.scheduledStart : undefined;
  const guests = eventAt(shown, date)?.getAllProperties('attendee') ?? [];
  return !guests.some(guest => addressOfPerson(guest).toLowerCase() === address.toLowerCase());
}

/** The text that counts for a date of the series; without one, that of the whole event. */
function eventAt(ics: string, date: number | undefined) {
  const root = parseCalendar(ics);
  const events = eventsOf(root);
  if (date === undefined) return events.find(event => !isException(event));
  const own = events.find(event => isException(event) && ownDate(event)?.scheduledStart === date);
  const dates = datesInWindow(root, { start: date, end: date });
  return own ?? dates.find(({ scheduledStart }) => scheduledStart === date)?.component;
}

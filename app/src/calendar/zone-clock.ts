import { clockAt, instantOfClock, timeZoneNamed } from '../icalendar/time-zones';
import type { EventForm } from './event-form';

/**
 * Pickers of dates and times know the clocks of this computer only. These lead them to show, and to
 * choose by, the clocks of the zone that an event is written in. All in seconds since 1970.
 */

/** When the clocks here show what those of the zone show at this moment. */
export const shownInZone = (instant: number, zone: string) =>
  instantOfClock(clockAt(instant, timeZoneNamed(zone)), null);

/** The moment at which the clocks of the zone show what somebody has chosen here. */
export const chosenInZone = (shown: number, zone: string) =>
  instantOfClock(clockAt(shown, null), timeZoneNamed(zone));

/** Nine o'clock stays nine o'clock when somebody says in which zone that is. */
export function withZone<Times extends Pick<EventForm, 'start' | 'end' | 'timezone'>>(
  times: Times,
  timezone: string,
): Times {
  const [from, to] = [timeZoneNamed(times.timezone), timeZoneNamed(timezone)];
  const moved = (instant: number) => instantOfClock(clockAt(instant, from), to);
  return { ...times, timezone, start: moved(times.start), end: moved(times.end) };
}

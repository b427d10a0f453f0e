/*
 * Turns the trigger of an event's shown alarm into a phrase. A trigger that names a moment is
 * formatted as date and time; a duration becomes an offset in seconds from the event's start,
 * whose sign chooses the phrase and whose size `lengthText` splits into units. A missing event,
 * alarm or trigger gives undefined.
 */
import ICAL from 'ical.js';
import { shownAlarm } from '../icalendar/alarms';
import { asDate, clockOf } from '../icalendar/clock';
import { findEvent } from '../icalendar/edited-text';
import { timesOf } from '../icalendar/event-dates';
import { getCurrentLocale, localized } from '../intl';
import { systemLanguage } from '../platform/system-language';

/** When the event's reminder comes, in words; undefined when there is none. */
export function reminderText(ics: string): string | undefined {
  const { event } = findEvent(ics);
  const trigger = event && shownAlarm(event)?.getFirstProperty('trigger');
  const moment = trigger?.getFirstValue();
  if (moment instanceof ICAL.Time) {
    return new Intl.DateTimeFormat(systemLanguage, {
      dateStyle: 'medium',
      timeStyle: 'short',
      // Other than the event's own times, it is always in UTC.
      ...(moment.zone !== ICAL.Timezone.utcTimezone && { timeZone: 'UTC' }),
    }).format(asDate(clockOf(moment)));
  }
  if (!(moment instanceof ICAL.Duration)) return undefined;
  const isFromEnd = String(trigger!.getParameter('related')).toUpperCase() === 'END';
  // The length of the event counts only for a trigger related to its end. With one hour and -PT15M
  // the offset is -900 + 3600 = 2700 seconds, so 45 minutes after the beginning.
  const { days = 0, seconds = 0 } = (isFromEnd && timesOf(event!)) || {};
  const offset = moment.toSeconds() + days * 86_400 + seconds;
  if (offset === 0) return localized('When it begins');
  const length = lengthText(Math.abs(offset));
  return offset < 0
    ? localized('%@ before it begins', length)
    : localized('%@ after it has begun', length);
}

const UNITS = [
  ['day', 86_400],
  ['hour', 3600],
  ['minute', 60],
  ['second', 1],
] as const;

function lengthText(length: number): string {
  const language = getCurrentLocale() ?? 'en';
  const parts: string[] = [];
  let rest = length;
  // Goes from the largest unit down and hands on the remainder: 91,800 seconds are 1 day, then
  // 5400 left give 1 hour, and 1800 left give 30 minutes. Units that count 0 are left out.
  for (const [unit, seconds] of UNITS) {
    const count = Math.floor(rest / seconds);
    rest %= seconds;
    const format = { style: 'unit', unit, unitDisplay: 'long' } as const;
    if (count > 0) parts.push(new Intl.NumberFormat(language, format).format(count));
  }
  return new Intl.ListFormat(language, { type: 'unit', style: 'long' }).format(parts);
}

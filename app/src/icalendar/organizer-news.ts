import type ICAL from 'ical.js';
import { parseCalendar } from './calendar-text';
import { sequenceOf, wordsIn } from './edited-text';
import {
  datesInWindow,
  eventsOf,
  excludedDates,
  isException,
  ownDate,
  scheduledIn,
} from './event-dates';

/** What organizers may change without a new number. */
const WORDS = ['summary', 'location', 'description'];

/**
 * Whether the organizer has changed the meeting since the person's calendar got its copy. The series is compared with
 * the series and each date with its date, since their numbers are raised apart, and servers keep any order.
 */
export function hasNewsFor(stored: string, invitation: string): boolean {
  const [known, sent] = [stored, invitation].map(ics => eventsOf(parseCalendar(ics)));
  const [copy, series] = [known!, sent!].map(events => events.find(event => !isException(event)));
  const dates = new Map(known!.filter(isException).map(event => [scheduledOf(event), event]));
  const areNew = (isNewDate: (event: ICAL.Component) => boolean) =>
    sent!.filter(isException).some(event => {
      const date = dates.get(scheduledOf(event));
      return date ? isNewer(event, date) : isNewDate(event);
    });
  if (!series) return areNew(() => true);
  // The person was invited to single dates until now.
  if (!copy || isNewer(series, copy)) return true;
  if (sequenceOf(series) < sequenceOf(copy)) return false;
  const deleted = excludedDates(copy);
  return areNew(
    event => !deleted.includes(scheduledOf(event)) && sequenceOf(event) > sequenceOf(copy),
  );
}

/**
 * Whether all dates were moved after a letter about one of them, which the series has no more since. Also one that
 * somebody has deleted counts as the series' own.
 */
export function isOvertaken(stored: string, date: ICAL.Component): boolean {
  const calendar = parseCalendar(stored);
  const events = eventsOf(calendar);
  const series = events.find(event => !isException(event));
  if (!series || !isLater(series, date)) return false;
  const start = scheduledIn(series, date);
  const ownTexts = events.filter(isException).map(event => scheduledIn(series, event));
  if ([...ownTexts, ...excludedDates(series)].includes(start)) return false;
  const dates = datesInWindow(calendar, { start, end: start });
  return !dates.some(({ scheduledStart }) => scheduledStart === start);
}

/** Numbers are raised with each change of hour or place; the rest is told by when it was written. */
function isLater(event: ICAL.Component, other: ICAL.Component): boolean {
  const raised = sequenceOf(event) - sequenceOf(other);
  return raised > 0 || (raised === 0 && stampOf(event) > stampOf(other));
}

const scheduledOf = (event: ICAL.Component) => ownDate(event)?.scheduledStart ?? 0;

/** Other words with the same number count when they were written later. */
function isNewer(sent: ICAL.Component, known: ICAL.Component): boolean {
  const isRaised = sequenceOf(sent) !== sequenceOf(known);
  return isLater(sent, known) && (isRaised || wordsOf(sent) !== wordsOf(known));
}

const stampOf = (event: ICAL.Component) => String(event.getFirstPropertyValue('dtstamp') ?? '');

export const wordsOf = (event: ICAL.Component) =>
  JSON.stringify(WORDS.map(name => wordsIn(event, name)));

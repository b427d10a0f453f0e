import ICAL from 'ical.js';
import { parseCalendar } from './calendar-text';
import { clockTime } from './clock';
import { openText, stampChange } from './edited-text';
import { datesInWindow, ownDate, ruleDates, startOfNamed, timesOf } from './event-dates';
import { scheduledTime, updateRecurrenceRule } from './series-text';
import { clockAt, instantOf } from './time-zones';

/** Who asks whether a series goes on need not look further. */
const FAR_AWAY = clockTime(2100, 1, 1);
/** Birthdays are series from the year in which somebody was born. */
const LONG_AGO = clockTime(1, 1, 1);

/**
 * Whether the series has a date before this one, which may have been moved itself.
 *
 * @param date when the series would have it
 */
export function hasEarlierDates(ics: string, date: number): boolean {
  const dates = datesInWindow(parseCalendar(ics), { start: LONG_AGO, end: date });
  return dates.some(({ scheduledStart }) => scheduledStart < date);
}

/**
 * Makes a date the last one of its series. Later ones go, also those with a text of their own. What keeps only its
 * first date does not repeat any more.
 *
 * @param last when the series would have it
 */
export function endSeries(ics: string, last: number): string {
  const { root, event } = openText(ics);
  const times = timesOf(event);
  if (!times) return ics;
  for (const other of root.getAllSubcomponents('vevent')) {
    const scheduled = other.getFirstPropertyValue('recurrence-id');
    if (scheduled instanceof ICAL.Time && instantOf(scheduled) > last)
      root.removeSubcomponent(other);
  }
  const isLater = (named: unknown) =>
    (named instanceof ICAL.Time || named instanceof ICAL.Period) &&
    startOfNamed(named, times) > last;
  for (const property of event.getAllProperties('rdate')) leaveOut(event, property, isLater);
  const hasOwnTexts = root.getAllSubcomponents('vevent').length > 1;
  if (ownDate(event)!.start === last && !event.hasProperty('rdate') && !hasOwnTexts) {
    return updateRecurrenceRule(root.toString());
  }
  const span = { from: clockAt(last, times.zone) + 1, to: FAR_AWAY };
  for (const property of event.getAllProperties('rrule')) {
    const rule = property.getFirstValue();
    // The date may be one that is named beside a rule, which was over before.
    if (!(rule instanceof ICAL.Recur) || ruleDates(rule, times, span).next().done) continue;
    const ended = rule.clone();
    ended.count = null;
    ended.until = scheduledTime(event, last, times.isAllDay);
    property.setValue(ended);
  }
  stampChange(event, true);
  return root.toString();
}

/** With dates that were taken out of the series. */
export function withDatesBack(ics: string, dates: readonly number[]): string {
  const { root, event } = openText(ics);
  const times = timesOf(event);
  const isMeant = (named: unknown) =>
    times !== null && named instanceof ICAL.Time && dates.includes(startOfNamed(named, times));
  const properties = event.getAllProperties('exdate');
  if (!properties.some(property => property.getValues().some(isMeant))) return ics;
  for (const property of properties) leaveOut(event, property, isMeant);
  return root.toString();
}

function leaveOut(
  event: ICAL.Component,
  property: ICAL.Property,
  isMeant: (value: unknown) => boolean,
): void {
  const [name, parameters, type, ...texts] = property.toJSON() as [string, object, string];
  const values = property.getValues();
  const kept = texts.filter((_, index) => !isMeant(values[index]));
  if (kept.length === texts.length) return;
  event.removeProperty(property);
  if (kept.length === 0) return;
  event.addProperty(new ICAL.Property([name, parameters, type, ...kept], event));
}

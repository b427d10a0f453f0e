/*
 * Reads the recurrence rule from an event's text and tells it as a plain option or in words.
 * `repetitionOf` asks `daysOf` and `endOf` what the rule adds to its first date; if that is
 * nothing and the interval is 1, the option is enough, otherwise the pieces are joined as the text
 * of 'other'. `repetitionText` has words for both cases, and counts the dates of a series without
 * a rule. Clock times reach the formatters as dates whose UTC fields are meant.
 */
import ICAL from 'ical.js';
import { asDate, type ClockTime, clockOf } from '../icalendar/clock';
import { findEvent } from '../icalendar/edited-text';
import { datesInWindow, isRepeating, timesOf } from '../icalendar/event-dates';
import { clockAt, instantOf } from '../icalendar/time-zones';
import { localized } from '../intl';
import { systemLanguage } from '../platform/system-language';

/** How often an event takes place, as its editor shows it. */

/** "other" is a rule that says more, and can only be kept. */
export type RepeatOption = 'none' | 'daily' | 'weekly' | 'monthly' | 'yearly' | 'other';

export interface Repetition {
  readonly repeat: RepeatOption;
  /** What another rule says. */
  readonly ownRule?: string;
}

/**
 * Gives undefined for 'none' and for 'other' alike, so a caller has to tell "no rule" from "keep
 * the rule" by the option itself. 'weekly' gives FREQ=WEEKLY.
 */
export const repeatOptionToRRule = (option: RepeatOption) =>
  option === 'none' || option === 'other' ? undefined : `FREQ=${option.toUpperCase()}`;

export function repetitionOf(ics: string): Repetition {
  const { event } = findEvent(ics);
  const rule = event?.getFirstPropertyValue('rrule');
  const times = event && timesOf(event);
  if (!(rule instanceof ICAL.Recur) || !times) return { repeat: 'none' };
  // Empty texts drop out, so an empty list means that the rule says nothing beyond its frequency
  // and interval.
  const more = [daysOf(rule, asDate(times.start)), endOf(rule, times.zone)].filter(Boolean);
  // Frequencies such as HOURLY have no entry and end up as 'other', even with an interval of 1.
  const option = OPTIONS[rule.freq];
  if (option && rule.interval === 1 && more.length === 0) return { repeat: option };
  return { repeat: 'other', ownRule: [intervalOf(rule), ...more].filter(Boolean).join(' · ') };
}

/** Empty for an event that takes place once. */
export function repetitionText(ics: string): string {
  const { repeat, ownRule } = repetitionOf(ics);
  if (repeat === 'none') return textOfNamedDates(ics);
  // A plain option carries no `ownRule`, so its interval is put in words here. Event and rule
  // exist for certain, as `repetitionOf` would otherwise have said 'none'.
  return ownRule ?? intervalOf(findEvent(ics).event!.getFirstPropertyValue('rrule') as ICAL.Recur);
}

/** Some programs of offices write no rule, and name each date. */
function textOfNamedDates(ics: string): string {
  const { event } = findEvent(ics);
  const times = event && isRepeating(event) ? timesOf(event) : null;
  if (!times) return '';
  // The window can be endless because an event with a rule does not get here: 'none' means no rule
  // or no times, and the latter has returned above.
  const starts = datesInWindow(event!, { start: 0, end: Infinity }).map(({ start }) => start);
  if (starts.length < 2) return '';
  const last = clockAt(Math.max(...starts), times.zone);
  return [localized('%@ times', starts.length), untilText(last)].join(' · ');
}

const OPTIONS: Readonly<Record<string, RepeatOption>> = {
  DAILY: 'daily',
  WEEKLY: 'weekly',
  MONTHLY: 'monthly',
  YEARLY: 'yearly',
};

function intervalOf({ freq, interval }: ICAL.Recur): string {
  const isEach = interval === 1;
  switch (freq) {
    case 'DAILY':
      return isEach ? localized('Every Day') : localized('Every %@ Days', interval);
    case 'WEEKLY':
      return isEach ? localized('Every Week') : localized('Every %@ Weeks', interval);
    case 'MONTHLY':
      return isEach ? localized('Every Month') : localized('Every %@ Months', interval);
    case 'YEARLY':
      return isEach ? localized('Every Year') : localized('Every %@ Years', interval);
    default:
      return localized('Several Times a Day');
  }
}

const WEEKDAYS = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'];

/** Empty when the first date says it already. */
function daysOf({ freq, parts: { BYDAY, ...parts } }: ICAL.Recur, first: Date): string {
  // A part is left out if it only repeats the first date: BYMONTHDAY=4 does so on 4 March. For
  // names that `ofDate` does not know the comparison is with "undefined", so a part like
  // BYSETPOS=1 always counts as more.
  const others = Object.entries(parts as Record<string, readonly unknown[]>).filter(
    ([name, values]) => values.join() !== String(ofDate(name, first)),
  );
  if (others.length > 0) return localized('on certain days');
  // "-1FR" splits into weekday 5 and place -1. "TU" has no number, and NaN becomes place 0, which
  // stands for each such weekday.
  const days = ((BYDAY ?? []) as readonly string[]).map(day => ({
    weekday: WEEKDAYS.indexOf(day.slice(-2)),
    place: Number.parseInt(day, 10) || 0,
  }));
  const [day] = days;
  if (!day) return '';
  if (days.every(({ place }) => place === 0) && (freq === 'WEEKLY' || freq === 'DAILY')) {
    // A weekly rule on the weekday of its first date adds nothing. A daily rule limited to
    // weekdays does, so it names them even if there is just one.
    if (freq === 'WEEKLY' && days.length === 1 && day.weekday === first.getUTCDay()) return '';
    return days.map(({ weekday }) => weekdayName(weekday, 'short')).join(', ');
  }
  // Places without a word of their own, such as 5 or -2, make `placeOf` return undefined and fall
  // through to the general text.
  const placed = days.length === 1 && freq === 'MONTHLY' && placeOf(day.place, day.weekday);
  return placed || localized('on certain days');
}

function ofDate(part: string, date: Date): number | undefined {
  if (part === 'BYMONTHDAY') return date.getUTCDate();
  return part === 'BYMONTH' ? date.getUTCMonth() + 1 : undefined;
}

function placeOf(place: number, weekday: number): string | undefined {
  const name = weekdayName(weekday, 'long');
  switch (place) {
    case 1:
      return localized('first %@', name);
    case 2:
      return localized('second %@', name);
    case 3:
      return localized('third %@', name);
    case 4:
      return localized('fourth %@', name);
    case -1:
      return localized('last %@', name);
  }
  return undefined;
}

function endOf({ count, until }: ICAL.Recur, zone: ICAL.Timezone | null): string {
  if (count) return localized('%@ times', count);
  if (!until) return '';
  // A date or a floating time already is what the clock shows. Any other end is an instant, and
  // has to be read in the event's zone, or 15:00 UTC on June 10 would not be told as June 11 in
  // Tokyo.
  const isClock = until.isDate || until.zone === ICAL.Timezone.localTimezone;
  return untilText(isClock ? clockOf(until) : clockAt(instantOf(until), zone));
}

const untilText = (last: ClockTime) =>
  localized('until %@', inLanguage({ dateStyle: 'medium' }).format(asDate(last)));

const weekdayName = (weekday: number, length: 'short' | 'long') =>
  // The year 2023 began with a Sunday.
  inLanguage({ weekday: length }).format(Date.UTC(2023, 0, 1 + weekday));

/** For dates whose UTC fields are meant. */
const inLanguage = (fields: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat(systemLanguage, { ...fields, timeZone: 'UTC' });

import ICAL from 'ical.js';
import { asDate, type ClockTime, DAY } from './clock';
import { clockValue, dateValue } from './edited-text';
import { writeDay } from './month-move';
import { movedEnd, type SeriesMove } from './series-move';
import { instantOfClock } from './time-zones';

const WEEKDAYS = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'];

/** The rule after its series was moved: "each Monday" becomes "each Tuesday" with it, and ends later. */
export function movedRule(rule: ICAL.Recur, move: SeriesMove): ICAL.Recur {
  const moved = rule.clone();
  const { start, shift, days } = move;
  if (move.inMonths) writeDay(moved, move.inMonths, start);
  else if (days !== 0) moveDays(moved, start, start + shift, days);
  if (rule.until) moved.until = newEnd(rule.until, move);
  return moved;
}

function moveDays(rule: ICAL.Recur, before: ClockTime, after: ClockTime, days: number): void {
  const parts = rule.parts as Record<string, (string | number)[] | undefined>;
  const [from, to] = [asDate(before), asDate(after)];
  const weekdayAfter = (weekday: number) => (((weekday + days) % 7) + 7) % 7;
  if (parts.BYDAY) {
    parts.BYDAY = parts.BYDAY.map(named => {
      const weekday = WEEKDAYS.indexOf(String(named).slice(-2));
      return `${Number.parseInt(String(named), 10) || ''}${WEEKDAYS[weekdayAfter(weekday)]}`;
    });
    // Of every other week, Friday and Monday would else be of different ones.
    if (rule.interval > 1 && parts.BYDAY.length > 1) rule.wkst = weekdayAfter(rule.wkst - 1) + 1;
  }
  if (parts.BYMONTHDAY) {
    parts.BYMONTHDAY = parts.BYMONTHDAY.map(day => movedMonthDay(Number(day), days));
  }
  if (parts.BYMONTH?.length === 1 && Number(parts.BYMONTH[0]) === from.getUTCMonth() + 1) {
    parts.BYMONTH = [to.getUTCMonth() + 1];
  }
}

/** Counted from the month's start, or by numbers below 0 from its end. There is no day 0 between them. */
function movedMonthDay(day: number, days: number): number {
  const moved = day + days;
  const isAcross = day > 0 ? moved <= 0 : moved >= 0;
  return isAcross ? moved - Math.sign(day) : moved;
}

/** The last day of a series stays a whole one, unless the series begins to have times. */
function newEnd(until: ICAL.Time, move: SeriesMove): ICAL.Time {
  const clock = movedEnd(until, move);
  const { isAllDay, zone } = move.to;
  if (isAllDay || (until.isDate && !move.from.isAllDay)) return dateValue(clock);
  if (until.isDate) return utcValue(Math.floor(clock / DAY) * DAY + DAY - 1, zone);
  return until.zone === ICAL.Timezone.localTimezone
    ? clockValue(clock, until.zone)
    : utcValue(clock, zone);
}

const utcValue = (clock: ClockTime, zone: ICAL.Timezone | null) =>
  clockValue(instantOfClock(clock, zone), ICAL.Timezone.utcTimezone);

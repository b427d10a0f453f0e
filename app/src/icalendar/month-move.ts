import type ICAL from 'ical.js';
import { asDate, type ClockTime, clockTime, DAY } from './clock';

/** Which day of each month: the 5th or, with a weekday, the second Tuesday. Below 0 it counts from the end. */
interface DayOfMonth {
  readonly place: number;
  /** 0 is Sunday. */
  readonly weekday?: number;
}

/**
 * The new day of a series that has one a month or a year. Months differ in length: moved by the same number of days,
 * its dates would leave the day on which somebody has put one of them.
 */
export interface MonthMove {
  readonly before: DayOfMonth;
  readonly after: DayOfMonth;
  /** How many months later that is. */
  readonly months: number;
  /** In months, from one date of the series to the next. */
  readonly interval: number;
}

const WEEKDAYS = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'];

/** Null where the rule names its days in another way. */
export function monthMove(
  rule: ICAL.Recur,
  first: ClockTime,
  from: ClockTime,
  to: ClockTime,
): MonthMove | null {
  const [former, date] = [asDate(from), asDate(to)];
  const before = dayOfRule(rule, asDate(first));
  const interval = rule.interval * (rule.freq === 'YEARLY' ? 12 : 1);
  // A further date beside those of the rule says nothing of their day, which its month may never have.
  const isOfRule = (monthOf(former) - monthOf(asDate(first))) % interval === 0;
  if (!before || !isOfRule || dayIn(monthOf(former), before) !== startOfDay(from)) return null;
  const months = monthOf(date) - monthOf(former);
  return { before, after: newDay(rule, before, date, months), months, interval };
}

function dayOfRule({ freq, parts }: ICAL.Recur, date: Date): DayOfMonth | null {
  const {
    BYDAY = [],
    BYMONTHDAY = [],
    BYMONTH = [],
    ...others
  } = parts as Record<string, string[]>;
  const isYearly = freq === 'YEARLY';
  const isInMonth = isYearly ? BYMONTH.length === 1 : freq === 'MONTHLY' && BYMONTH.length === 0;
  if (Object.keys(others).length > 0 || BYDAY.length + BYMONTHDAY.length > 1) return null;
  if (BYDAY.length + BYMONTHDAY.length === 0) {
    return isInMonth || (isYearly && BYMONTH.length === 0) ? { place: date.getUTCDate() } : null;
  }
  if (!isInMonth) return null;
  if (BYMONTHDAY.length === 1) return { place: Number(BYMONTHDAY[0]) };
  const place = Number.parseInt(BYDAY[0]!, 10);
  return place ? { place, weekday: WEEKDAYS.indexOf(BYDAY[0]!.slice(-2)) } : null;
}

function newDay(rule: ICAL.Recur, before: DayOfMonth, date: Date, months: number): DayOfMonth {
  const day = date.getUTCDate();
  const fromEnd = day - lengthOfMonth(monthOf(date)) - 1;
  if (before.weekday !== undefined) {
    const place = before.place < 0 ? Math.floor(fromEnd / 7) : Math.ceil(day / 7);
    // Few months have a fifth one.
    return { place: Math.abs(place) === 5 ? -Math.sign(place) : place, weekday: date.getUTCDay() };
  }
  const isFromEnd =
    before.place < 0
      ? months <= 0 && fromEnd >= -28
      : rule.freq === 'YEARLY'
        ? day === 29 && date.getUTCMonth() === 1
        : // A day before the first is the last one, and not the 31st, which many months lack.
          day === 31 || (months < 0 && fromEnd >= -3);
  return { place: isFromEnd ? fromEnd : day };
}

/** Tells the rule its new day. One that goes by its first date goes on so, where that says enough. */
export function writeDay(rule: ICAL.Recur, { after, months }: MonthMove, former: ClockTime): void {
  const parts = rule.parts as Record<string, (string | number)[] | undefined>;
  const { place, weekday } = after;
  if (weekday !== undefined) parts.BYDAY = [`${place}${WEEKDAYS[weekday]}`];
  else if (place < 0 || parts.BYMONTHDAY) parts.BYMONTHDAY = [place];
  if (rule.freq !== 'YEARLY' || !(parts.BYMONTH || parts.BYMONTHDAY)) return;
  parts.BYMONTH = [((monthOf(asDate(former)) + months) % 12) + 1];
}

/** The new day of a date; null for one that is not the rule's. */
export function movedDay({ before, after, months }: MonthMove, clock: ClockTime): ClockTime | null {
  const month = monthOf(asDate(clock));
  return dayIn(month, before) === startOfDay(clock) ? dayIn(month + months, after) : null;
}

/** The new day of the last date before this moment. */
export function lastMovedDay({ before, after, months }: MonthMove, end: ClockTime): ClockTime {
  const month = monthOf(asDate(end));
  return dayIn((dayIn(month, before) > end ? month - 1 : month) + months, after);
}

/** February has no 30th: what begins there begins with the next date of its rule. */
export function firstMovedDay({ after, months, interval }: MonthMove, first: ClockTime): ClockTime {
  let month = monthOf(asDate(first)) + months;
  while (monthOf(asDate(dayIn(month, after))) !== month) month += interval;
  return dayIn(month, after);
}

function dayIn(month: number, { place, weekday }: DayOfMonth): ClockTime {
  const [start, length] = [clockTime(0, month + 1, 1), lengthOfMonth(month)];
  if (weekday === undefined) return start + (place > 0 ? place - 1 : length + place) * DAY;
  const [first, last] = [start, start + (length - 1) * DAY].map(day => asDate(day).getUTCDay());
  return place > 0
    ? start + (((weekday - first! + 7) % 7) + (place - 1) * 7) * DAY
    : start + (length - 1 - ((last! - weekday + 7) % 7) + (place + 1) * 7) * DAY;
}

/** Counted from the year 0. */
const monthOf = (date: Date) => date.getUTCFullYear() * 12 + date.getUTCMonth();
const lengthOfMonth = (month: number) =>
  (clockTime(0, month + 2, 1) - clockTime(0, month + 1, 1)) / DAY;
const startOfDay = (clock: ClockTime) => Math.floor(clock / DAY) * DAY;

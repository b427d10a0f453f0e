import ICAL from 'ical.js';
import { asDate, type ClockTime, clockTime, DAY } from './clock';

/**
 * The dates that a recurrence rule names (RFC 5545). The parser's own iterator begins at the first date
 * each time, knows no week numbers, and never returns from rules such as "each 30 February", which any
 * invitation may bring. This one begins where it is asked to and ends in any case.
 */

/** Periods without a date in a row, after which a rule by the hour or shorter is given up. */
const MOST_EMPTY_PERIODS = 10_000;
/** A rule can name each second of its days; a year of these would fill the memory. */
const MOST_TIMES_A_DAY = 300;
const WEEKDAYS = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'];
/** Seconds of the periods that are shorter than a day. */
const SHORT_PERIODS: Record<string, number> = { HOURLY: 3600, MINUTELY: 60, SECONDLY: 1 };

export interface Span {
  readonly from: ClockTime;
  readonly to: ClockTime;
}

/** A weekday, with its place in the month or year where one is given: -1 for the last. */
interface NamedWeekday {
  readonly weekday: number;
  readonly place: number;
}

interface Rule {
  readonly frequency: string;
  readonly interval: number;
  readonly weekStart: number;
  readonly months: readonly number[];
  readonly weeks: readonly number[];
  readonly yearDays: readonly number[];
  readonly monthDays: readonly number[];
  readonly weekdays: readonly NamedWeekday[];
  readonly hours: readonly number[];
  readonly minutes: readonly number[];
  readonly seconds: readonly number[];
  readonly places: readonly number[];
}

/**
 * The rule's dates within the span, in order. COUNT and UNTIL are the caller's, who also knows the
 * dates that are excluded.
 * @param first the first date of the series, which gives what the rule leaves open
 */
export function* recurrenceDates(
  recur: ICAL.Recur,
  first: ClockTime,
  span: Span,
): Generator<ClockTime> {
  const rule = readRule(recur, asDate(first));
  const periods = rule.frequency in SHORT_PERIODS ? shortPeriods : longPeriods;
  for (const dates of periods(rule, first, span)) {
    for (const date of dates) {
      if (date < first || date < span.from) continue;
      if (date > span.to) return;
      yield date;
    }
  }
}

/** Such as only the last one, of the dates that a period has. */
function atPlaces({ places }: Rule, dates: ClockTime[]): ClockTime[] {
  if (!places.length) return dates;
  const count = dates.length;
  return dates.filter((_, index) => places.includes(index + 1) || places.includes(index - count));
}

function readRule(recur: ICAL.Recur, first: Date): Rule {
  const parts = recur.parts as Record<string, (string | number)[] | undefined>;
  const numbers = (name: string) => (parts[name] ?? []).map(Number);
  const ordered = (name: string, otherwise: number, isFixed: boolean) => {
    const given = [...new Set(numbers(name))].sort((one, other) => one - other);
    return given.length || !isFixed ? given : [otherwise];
  };
  const frequency = String(recur.freq);
  const isShort = frequency in SHORT_PERIODS;
  const isByPlace = frequency === 'YEARLY' || frequency === 'MONTHLY';
  const rule = {
    frequency,
    interval: Math.max(1, Math.floor(Number(recur.interval)) || 1),
    weekStart: (Number(recur.wkst) || 2) - 1,
    months: numbers('BYMONTH'),
    weeks: numbers('BYWEEKNO'),
    yearDays: numbers('BYYEARDAY'),
    monthDays: numbers('BYMONTHDAY'),
    weekdays: (parts.BYDAY ?? []).map(day => readWeekday(String(day), isByPlace)),
    hours: ordered('BYHOUR', first.getUTCHours(), !isShort),
    minutes: ordered('BYMINUTE', first.getUTCMinutes(), !isShort || frequency === 'HOURLY'),
    seconds: ordered('BYSECOND', first.getUTCSeconds(), frequency !== 'SECONDLY'),
    places: numbers('BYSETPOS'),
  };
  return isShort ? rule : withDayOf(rule, first);
}

function readWeekday(text: string, isByPlace: boolean): NamedWeekday {
  const place = Number.parseInt(text, 10) || 0;
  return { weekday: WEEKDAYS.indexOf(text.slice(-2)), place: isByPlace ? place : 0 };
}

/** A rule that names no days means that of the first date. */
function withDayOf(rule: Rule, first: Date): Rule {
  const weekdays = [{ weekday: first.getUTCDay(), place: 0 }];
  if (rule.yearDays.length || rule.monthDays.length || rule.weekdays.length) return rule;
  if (rule.weeks.length || rule.frequency === 'WEEKLY') return { ...rule, weekdays };
  if (rule.frequency === 'DAILY') return rule;
  const months =
    rule.frequency === 'YEARLY' && !rule.months.length ? [first.getUTCMonth() + 1] : rule.months;
  return { ...rule, months, monthDays: [first.getUTCDate()] };
}

/** The dates of each year, month, week or day, as far as the span reaches. */
function* longPeriods(rule: Rule, first: ClockTime, span: Span): Generator<ClockTime[]> {
  const times = rule.hours
    .flatMap(hour =>
      rule.minutes.flatMap(minute =>
        rule.seconds.map(second => (hour * 60 + minute) * 60 + second),
      ),
    )
    .slice(0, MOST_TIMES_A_DAY);
  for (let index = periodsBefore(rule, first, span.from); ; index += 1) {
    const [start, end] = longPeriod(rule, first, index * rule.interval);
    if (start > span.to) return;
    // Who looks for the third one in a year has to see all of its days; others need only those wanted.
    const isCounted = rule.places.length > 0;
    const firstDay = isCounted ? start : Math.max(start, startOfDay(span.from));
    const dates: ClockTime[] = [];
    for (let day = firstDay; day < end && (isCounted || day <= span.to); day += DAY) {
      if (matchesDay(rule, day)) dates.push(...times.map(time => day + time));
    }
    yield atPlaces(rule, dates);
  }
}

/** How many of the rule's periods can be left out, since they end before this time. */
function periodsBefore({ frequency, interval }: Rule, first: ClockTime, from: ClockTime): number {
  const longest = { YEARLY: 366, MONTHLY: 31, WEEKLY: 7, DAILY: 1 }[frequency] ?? 1;
  return Math.max(0, Math.floor((from - first) / (longest * DAY * interval)) - 1);
}

/** Beginning and end of the period that lies `steps` years, months, weeks or days after the first. */
function longPeriod(rule: Rule, first: ClockTime, steps: number): [ClockTime, ClockTime] {
  const date = asDate(first);
  const [year, month] = [date.getUTCFullYear(), date.getUTCMonth() + 1];
  if (rule.frequency === 'YEARLY') {
    return [clockTime(year + steps, 1, 1), clockTime(year + steps + 1, 1, 1)];
  }
  if (rule.frequency === 'MONTHLY') {
    return [clockTime(year, month + steps, 1), clockTime(year, month + steps + 1, 1)];
  }
  const day = startOfDay(first);
  if (rule.frequency === 'DAILY') return [day + steps * DAY, day + (steps + 1) * DAY];
  const week = startOfWeek(day, rule.weekStart) + steps * 7 * DAY;
  return [week, week + 7 * DAY];
}

/** The dates of each hour, minute or second. Days, hours and minutes that the rule leaves out are passed over. */
function* shortPeriods(rule: Rule, first: ClockTime, span: Span): Generator<ClockTime[]> {
  const length = SHORT_PERIODS[rule.frequency]!;
  const step = length * rule.interval;
  const firstPeriod = Math.floor(first / length) * length;
  const onward = (time: ClockTime) =>
    firstPeriod + Math.max(0, Math.ceil((time - firstPeriod) / step)) * step;
  let empty = 0;
  let start = onward(span.from - length);
  while (start <= span.to && empty < MOST_EMPTY_PERIODS) {
    empty += 1;
    if (!matchesDay(rule, startOfDay(start))) {
      start = onward(startOfDay(start) + DAY);
      continue;
    }
    if (!allows(rule.hours, asDate(start).getUTCHours())) {
      start = onward((Math.floor(start / 3600) + 1) * 3600);
      continue;
    }
    if (length < 3600 && !allows(rule.minutes, asDate(start).getUTCMinutes())) {
      start = onward((Math.floor(start / 60) + 1) * 60);
      continue;
    }
    const dates = atPlaces(rule, datesOfShortPeriod(rule, start));
    if (dates.length) empty = 0;
    yield dates;
    start += step;
  }
}

function datesOfShortPeriod(rule: Rule, start: ClockTime): ClockTime[] {
  const date = asDate(start);
  const seconds = (minute: ClockTime) => rule.seconds.map(second => minute + second);
  if (rule.frequency === 'HOURLY') {
    return rule.minutes.flatMap(minute => seconds(start + minute * 60));
  }
  if (rule.frequency === 'MINUTELY') return seconds(start);
  return allows(rule.seconds, date.getUTCSeconds()) ? [start] : [];
}

const allows = (allowed: readonly number[], value: number) =>
  !allowed.length || allowed.includes(value);

function matchesDay(rule: Rule, day: ClockTime): boolean {
  const { months, monthDays, yearDays, weeks, weekdays } = rule;
  const date = asDate(day);
  if (months.length && !months.includes(date.getUTCMonth() + 1)) return false;
  if (monthDays.length && !isNamed(monthDays, ...placeInMonth(date))) return false;
  if (yearDays.length && !isNamed(yearDays, ...placeInYear(date))) return false;
  if (weeks.length && !isNamed(weeks, ...weekOf(day, rule.weekStart))) return false;
  if (!weekdays.length) return true;
  return weekdays.some(({ weekday, place }) => {
    if (weekday !== date.getUTCDay()) return false;
    if (place === 0) return true;
    const isInMonth = rule.frequency === 'MONTHLY' || months.length > 0;
    const [number, count] = isInMonth ? placeInMonth(date) : placeInYear(date);
    return place === Math.ceil(number / 7) || place === -Math.ceil((count - number + 1) / 7);
  });
}

/** A day's or week's number, and how many there are. */
type Place = [number: number, count: number];

function placeInMonth(date: Date): Place {
  const [year, month] = [date.getUTCFullYear(), date.getUTCMonth() + 1];
  const length = (clockTime(year, month + 1, 1) - clockTime(year, month, 1)) / DAY;
  return [date.getUTCDate(), length];
}

function placeInYear(date: Date): Place {
  const year = date.getUTCFullYear();
  const start = clockTime(year, 1, 1);
  return [(date.getTime() / 1000 - start) / DAY + 1, (clockTime(year + 1, 1, 1) - start) / DAY];
}

/** Whether a list names this one; negative numbers count from the end. */
function isNamed(list: readonly number[], ...[number, count]: Place): boolean {
  return list.includes(number) || list.includes(number - count - 1);
}

/** A week belongs to the year of its fourth day. */
function weekOf(day: ClockTime, weekStart: number): Place {
  const middle = startOfWeek(day, weekStart) + 3 * DAY;
  const year = asDate(middle).getUTCFullYear();
  const firstWeek = (of: number) => startOfWeek(clockTime(of, 1, 4), weekStart);
  const weeks = (from: ClockTime, to: ClockTime) => Math.round((to - from) / (7 * DAY));
  return [
    weeks(firstWeek(year), startOfWeek(day, weekStart)) + 1,
    weeks(firstWeek(year), firstWeek(year + 1)),
  ];
}

const startOfDay = (time: ClockTime) => Math.floor(time / DAY) * DAY;

function startOfWeek(day: ClockTime, weekStart: number): ClockTime {
  return day - ((asDate(day).getUTCDay() - weekStart + 7) % 7) * DAY;
}

import ICAL from 'ical.js';
import { asDate, type ClockTime, clockOf, DAY } from './clock';
import { recurrenceDates, type Span } from './recurrence-rule';
import { clockAt, instantOf, instantOfClock } from './time-zones';

/** How many dates of one event are looked at for one span of time; only a brake on floods. */
const MOST_DATES = 5000;
/** Nearly every series has one; each more may take a search through all years. */
const MOST_RULES = 10;
/** A thousand years. Beyond some more, a moment is no date any more. */
const MOST_DAYS = 365_000;

/** One date of an event, in seconds since 1970. */
export interface EventDate {
  readonly start: number;
  readonly end: number;
  /** Whole days, whatever their number. */
  readonly isAllDay: boolean;
  /** The event itself, or the text that stands for this date alone. */
  readonly component: ICAL.Component;
  /** When the series would have had it; the start, unless this date was moved. */
  readonly scheduledStart: number;
}

/** The instants that are asked for, both included. */
export interface TimeWindow {
  readonly start: number;
  readonly end: number;
}

/** The start and the length of an event. Days are days of the calendar, whatever hours they have. */
interface EventTimes {
  readonly start: ClockTime;
  readonly zone: ICAL.Timezone | null;
  readonly isAllDay: boolean;
  readonly days: number;
  readonly seconds: number;
}

/** When the events of a calendar text take place, as far as that touches the window. */
export function datesInWindow(calendar: ICAL.Component, window: TimeWindow): EventDate[] {
  const events = eventsOf(calendar);
  const changed = events.filter(isException);
  // A file may hold thousands of series, each with its own.
  const changedOf = new Map<unknown, ICAL.Component[]>();
  for (const event of changed) {
    const others = changedOf.get(uidOf(event));
    if (others) others.push(event);
    else changedOf.set(uidOf(event), [event]);
  }
  const dates = events
    .filter(event => !isException(event))
    .flatMap(event => datesOfSeries(event, changedOf.get(uidOf(event)) ?? [], window));
  for (const event of changed) {
    const date = ownDate(event);
    if (date && touches(date, window)) dates.push(date);
  }
  return dates;
}

export function eventsOf(calendar: ICAL.Component): ICAL.Component[] {
  return calendar.name === 'vevent' ? [calendar] : calendar.getAllSubcomponents('vevent');
}

/** Whether this text stands for a single date of a series. */
export const isException = (event: ICAL.Component) => event.hasProperty('recurrence-id');

/** The organizer, or another program, has said so, and keeps the text. */
export const isCalledOff = (event: ICAL.Component) =>
  String(event.getFirstPropertyValue('status')).toUpperCase() === 'CANCELLED';

export const isRepeating = (event: ICAL.Component) =>
  event.hasProperty('rrule') || event.hasProperty('rdate');

/** When the series would have had the dates that were taken out of it. */
export const excludedDates = (series: ICAL.Component): number[] =>
  series
    .getAllProperties('exdate')
    .flatMap(property => property.getValues())
    .flatMap(value => (value instanceof ICAL.Time ? [instantOf(value)] : []));

const uidOf = (event: ICAL.Component) => event.getFirstPropertyValue('uid');

/** The date that the event's own start and end name; null without a start. */
export function ownDate(event: ICAL.Component): EventDate | null {
  const times = timesOf(event);
  if (!times) return null;
  const date = dateAt(times, times.start, event);
  const scheduled = event.getFirstPropertyValue('recurrence-id');
  return scheduled instanceof ICAL.Time ? { ...date, scheduledStart: instantOf(scheduled) } : date;
}

/**
 * When the series would have had the date that a text of its own stands for. Some programs name its day alone, of a
 * series that has a time.
 */
export function scheduledIn(series: ICAL.Component | undefined, event: ICAL.Component): number {
  const times = series && timesOf(series);
  const named = event.getFirstPropertyValue('recurrence-id');
  const namesDay = named instanceof ICAL.Time && named.isDate;
  if (times && !times.isAllDay && namesDay) return startOfNamed(named, times);
  return ownDate(event)?.scheduledStart ?? 0;
}

function datesOfSeries(
  series: ICAL.Component,
  exceptions: readonly ICAL.Component[],
  window: TimeWindow,
): EventDate[] {
  const times = timesOf(series);
  if (!times) return [];
  const dates = new Map<number, EventDate>();
  let looked = 0;
  for (const date of scheduledDates(series, times, window)) {
    if ((looked += 1) > MOST_DATES) break;
    if (touches(date, window)) dates.set(date.start, date);
  }
  const sorted = [...dates.values()].sort((one, other) => one.start - other.start);
  if (sorted.length === 0) return [];
  const span = { from: sorted[0]!.start - 2 * DAY, to: sorted.at(-1)!.start + 2 * DAY };
  const isLeftOut = leftOut(series, exceptions, times, span);
  return sorted.filter(date => !isLeftOut(date));
}

/** The event's own date, those of its rules, and those that are named one by one. */
function* scheduledDates(
  series: ICAL.Component,
  times: EventTimes,
  window: TimeWindow,
): Generator<EventDate> {
  yield dateAt(times, times.start, series);
  // Clocks differ from UTC by 14 hours at most.
  const span = {
    from: window.start - times.days * DAY - times.seconds - DAY,
    to: window.end + DAY,
  };
  for (const rule of rulesOf(series)) {
    for (const start of ruleDates(rule, times, span)) yield dateAt(times, start, series);
  }
  for (const named of namedDates(series)) {
    if (named instanceof ICAL.Period) yield dateOfPeriod(named, series);
    else yield dateAt(times, clockOfNamed(named, times), series);
  }
}

export function rulesOf(series: ICAL.Component): ICAL.Recur[] {
  return series
    .getAllProperties('rrule')
    .slice(0, MOST_RULES)
    .map(property => property.getFirstValue())
    .filter(rule => rule instanceof ICAL.Recur);
}

/**
 * The dates of one rule, up to its end. The event's own start counts as the first of them. Nobody counts to thousands:
 * one date a second, 900 million times, would take minutes each time that a calendar shows.
 */
export function* ruleDates(
  rule: ICAL.Recur,
  { start, zone, isAllDay }: Pick<EventTimes, 'start' | 'zone' | 'isAllDay'>,
  span: Span,
): Generator<ClockTime> {
  const isOver = rule.until ? isAfter(rule.until, zone, isAllDay) : () => false;
  // Who counts has to begin with the first one.
  const last = rule.count && rule.count <= MOST_DATES ? rule.count : Infinity;
  const from = last === Infinity ? span.from : start;
  let count = 1;
  for (const date of recurrenceDates(rule, start, { from, to: span.to })) {
    if (date === start) continue;
    if ((count += 1) > last || isOver(date)) return;
    if (date >= span.from) yield date;
  }
}

/** UNTIL is the last date, or a whole last day. */
function isAfter(
  until: ICAL.Time,
  zone: ICAL.Timezone | null,
  isAllDay: boolean,
): (date: ClockTime) => boolean {
  const clock = isAllDay ? dayNamedBy(until) : clockOf(until);
  if (until.isDate || isAllDay) return date => date >= clock + DAY;
  if (until.zone === ICAL.Timezone.localTimezone) return date => date > clock;
  return date => instantOfClock(date, zone) > instantOf(until);
}

/** Of a whole day, some programs name the midnight with which it begins, where it was written. */
function dayNamedBy(time: ICAL.Time): ClockTime {
  const clock = clockOf(time);
  const isLastSecond = (clock + 1) % DAY === 0;
  if (time.isDate || time.zone !== ICAL.Timezone.utcTimezone || isLastSecond) return dayOf(clock);
  const here = clockAt(instantOf(time), null);
  return here % DAY === 0 ? here : dayOf(clock + DAY / 2);
}

const dayOf = (clock: ClockTime) => Math.floor(clock / DAY) * DAY;

function namedDates(series: ICAL.Component): (ICAL.Time | ICAL.Period)[] {
  return series
    .getAllProperties('rdate')
    .flatMap(property => property.getValues())
    .filter(value => value instanceof ICAL.Time || value instanceof ICAL.Period);
}

/** Tells dates within the span that were taken out of the series, or have a text of their own. */
function leftOut(
  series: ICAL.Component,
  exceptions: readonly ICAL.Component[],
  { isAllDay, zone }: EventTimes,
  span: Span,
): (date: EventDate) => boolean {
  const values = [
    ...excludedTimes(series, span),
    ...exceptions.map(exception => exception.getFirstPropertyValue('recurrence-id')),
  ].filter(value => value instanceof ICAL.Time);
  const namesDay = (time: ICAL.Time) => time.isDate || isAllDay;
  const starts = new Set(values.filter(time => !namesDay(time)).map(instantOf));
  const days = new Set(values.filter(namesDay).map(dayNamedBy));
  return ({ start }) =>
    starts.has(start) || (days.size > 0 && days.has(dayOf(clockAt(start, zone))));
}

/** By their text: a series can have lost a hundred thousand dates, and the parser takes long for each. */
function excludedTimes(series: ICAL.Component, { from, to }: Span): unknown[] {
  const [first, last] = [from, to].map(clock => asDate(clock).toISOString().slice(0, 10));
  return series.getAllProperties('exdate').flatMap(property => {
    const [name, parameters, type, ...texts] = property.toJSON() as [string, object, string];
    const near = (texts as string[]).filter(text => {
      const day = text.slice(0, 10);
      return first! <= day && day <= last!;
    });
    if (near.length === 0) return [];
    return new ICAL.Property([name, parameters, type, ...near], series).getValues();
  });
}

/** Start and length as the text has them; null when it names no start. */
export function timesOf(event: ICAL.Component): EventTimes | null {
  const start = event.getFirstPropertyValue('dtstart');
  if (!(start instanceof ICAL.Time)) return null;
  const times = { start: clockOf(start), zone: start.zone, isAllDay: start.isDate };
  return { ...times, ...lengthOf(event, start) };
}

function lengthOf(event: ICAL.Component, start: ICAL.Time): Pick<EventTimes, 'days' | 'seconds'> {
  const end = event.getFirstPropertyValue('dtend');
  const duration = event.getFirstPropertyValue('duration');
  if (start.isDate) {
    const days =
      end instanceof ICAL.Time
        ? Math.ceil((clockOf(end) - clockOf(start)) / DAY)
        : duration instanceof ICAL.Duration
          ? Math.min(MOST_DAYS, Math.ceil(duration.toSeconds() / DAY))
          : 1;
    return { days: Math.max(1, days), seconds: 0 };
  }
  if (end instanceof ICAL.Time) {
    return { days: 0, seconds: Math.max(0, instantOf(end) - instantOf(start)) };
  }
  if (!(duration instanceof ICAL.Duration) || duration.isNegative) return { days: 0, seconds: 0 };
  const { weeks, days, hours, minutes, seconds } = duration;
  return {
    days: Math.min(MOST_DAYS, weeks * 7 + days),
    seconds: Math.min(MOST_DAYS * DAY, (hours * 60 + minutes) * 60 + seconds),
  };
}

function dateAt(times: EventTimes, clock: ClockTime, component: ICAL.Component): EventDate {
  const start = instantOfClock(clock, times.zone);
  const end = instantOfClock(clock + times.days * DAY, times.zone) + times.seconds;
  return { start, end, isAllDay: times.isAllDay, component, scheduledStart: start };
}

function dateOfPeriod(period: ICAL.Period, component: ICAL.Component): EventDate {
  const start = instantOf(period.start);
  return { start, end: endOfPeriod(period), isAllDay: false, component, scheduledStart: start };
}

/** The parser would add a length day by day, and some never end. */
export function endOfPeriod({ start, end, duration }: ICAL.Period): number {
  if (end) return instantOf(end);
  const seconds = duration?.toSeconds() ?? 0;
  return instantOf(start) + Math.min(MOST_DAYS * DAY, seconds);
}

/** When a date begins that is named beside the rule. */
export const startOfNamed = (named: ICAL.Time | ICAL.Period, times: EventTimes): number =>
  named instanceof ICAL.Period
    ? instantOf(named.start)
    : instantOfClock(clockOfNamed(named, times), times.zone);

/** The date may be named by other clocks than those of the series. */
function clockOfNamed(named: ICAL.Time, times: EventTimes): ClockTime {
  if (named.isDate) return atTimeOfDay(named, times);
  const isByAnyClock = named.zone === ICAL.Timezone.localTimezone || times.isAllDay;
  return isByAnyClock ? clockOf(named) : clockAt(instantOf(named), times.zone);
}

/** Some programs name the day alone, of an event that has a time. */
function atTimeOfDay(day: ICAL.Time, times: EventTimes): ClockTime {
  const date = asDate(times.start);
  const time = (date.getUTCHours() * 60 + date.getUTCMinutes()) * 60 + date.getUTCSeconds();
  return clockOf(day) + time;
}

const touches = (date: EventDate, window: TimeWindow) =>
  date.start <= window.end && date.end >= window.start;

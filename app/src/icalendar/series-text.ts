import ICAL from 'ical.js';
import { type ClockTime, clockOf, DAY } from './clock';
import {
  addTime,
  clockValue,
  dateValue,
  findEvent,
  namedZone,
  openText,
  putTimes,
  sequenceOf,
  setTime,
  stampChange,
  timeValue,
  zoneForWriting,
} from './edited-text';
import { writeAlarm } from './alarms';
import {
  eventsOf,
  isException,
  isRepeating,
  ownDate,
  rulesOf,
  startOfNamed,
  timesOf,
} from './event-dates';
import {
  checkTimes,
  type EventTimes,
  type Invitee,
  renewZone,
  type ShowAs,
  writeAttendees,
  writeShowAs,
  writeTimes,
  writeWords,
} from './event-text';
import { monthMove } from './month-move';
import { movedRule } from './moved-rule';
import {
  movedClock,
  movedStart,
  type SeriesClock,
  type SeriesMove,
  seriesMove,
} from './series-move';
import { clockAt, instantOf, instantOfClock } from './time-zones';
import { basicTime } from './zone-text';

/** Changes of events that repeat: their rule, single dates, and all dates at once. */

export interface RecurrenceInfo {
  readonly isRecurring: boolean;
  readonly rule?: string;
  /** Such as "WEEKLY". */
  readonly frequency?: string;
}

export interface ExceptionEdits {
  readonly summary?: string;
  readonly description?: string;
  readonly location?: string;
  readonly attendees?: readonly Invitee[];
  /** A key of `ALARM_TRIGGERS`. */
  readonly alarm?: string;
  readonly showAs?: ShowAs;
  readonly timezone?: string;
}

export function isRecurringEvent(ics: string): boolean {
  const { event } = findEvent(ics);
  return event !== null && !isException(event) && isRepeating(event);
}

export function getRecurrenceInfo(ics: string): RecurrenceInfo {
  const rule = findEvent(ics).event?.getFirstPropertyValue('rrule');
  if (!(rule instanceof ICAL.Recur)) return { isRecurring: false };
  return { isRecurring: true, rule: rule.toString(), frequency: rule.freq };
}

export function updateRecurrenceRule(ics: string, rule?: string | null): string {
  const { root, event } = openText(ics);
  event.removeAllProperties('rrule');
  if (rule) {
    event.addPropertyWithValue('rrule', ICAL.Recur.fromString(rule));
    const zone = namedZone(event);
    if (zone) renewZone(root, zone.tzid);
  } else {
    event.removeAllProperties('exdate');
    event.removeAllProperties('rdate');
  }
  stampChange(event, true);
  return root.toString();
}

/** A date with a text of its own loses that too. */
export function addExclusionDate(ics: string, start: number, isAllDay: boolean): string {
  const { root, event } = openText(ics);
  const isDate = timesOf(event)?.isAllDay ?? isAllDay;
  const time = timeValue(start, isDate, namedZone(event));
  addTime(event, 'exdate', isFloating(event) ? floating(start) : time);
  removeException(root, event, start);
  stampChange(event, true);
  return root.toString();
}

export function createRecurrenceException(
  ics: string,
  originalStart: number,
  start: number,
  end: number,
  isAllDay: boolean,
): { masterIcs: string; recurrenceId: string } {
  checkTimes({ start, end });
  const { root, event } = openText(ics);
  // Told as the series tells its dates, also when this one becomes a whole day.
  const earlier = removeException(root, event, originalStart);
  const named = earlier?.getFirstPropertyValue('recurrence-id');
  const isDate = named instanceof ICAL.Time ? named.isDate : (timesOf(event)?.isAllDay ?? isAllDay);
  // "Pills at 7" is at 7 wherever one is: by UTC, its changed date would stand beside it after a journey.
  const isByAnyClock = !isDate && isFloating(event);
  const scheduled = scheduledTime(event, originalStart, isDate);
  const text = basicTime(clockOf(scheduled));
  const recurrenceId = isDate ? text.slice(0, 8) : isByAnyClock ? text : `${text}Z`;
  stampChange(event);
  if (root.name !== 'vcalendar') return { masterIcs: root.toString(), recurrenceId };

  const copy = earlier ?? new ICAL.Component(structuredClone(event.toJSON()) as never);
  // First of all: only as part of the calendar does it know its time zone.
  root.addSubcomponent(copy);
  for (const name of ['rrule', 'rdate', 'exdate']) copy.removeAllProperties(name);
  setTime(copy, 'recurrence-id', scheduled);
  writeDate(copy, copy, { start, end, isAllDay }, event);
  copy.updatePropertyWithValue('sequence', sequenceOf(event) + 1);
  stampChange(copy);
  return { masterIcs: root.toString(), recurrenceId };
}

function writeDate(
  root: ICAL.Component,
  date: ICAL.Component,
  times: EventTimes,
  series: ICAL.Component,
): void {
  writeTimes(root, date, times);
  if (times.isAllDay || times.timezone || !isFloating(series)) return;
  setTime(date, 'dtstart', floating(times.start));
  setTime(date, 'dtend', floating(times.end));
}

function isFloating(event: ICAL.Component): boolean {
  const times = timesOf(event);
  return times !== null && !times.isAllDay && times.zone === ICAL.Timezone.localTimezone;
}

/** How a series names one of its dates. */
export const scheduledTime = (series: ICAL.Component, start: number, isDate: boolean) =>
  !isDate && isFloating(series) ? floating(start) : timeValue(start, isDate, null);

const floating = (instant: number) =>
  clockValue(clockAt(Math.floor(instant), null), ICAL.Timezone.localTimezone);

/** Takes out the text that stands for this date of the series; null when there was none. */
function removeException(
  root: ICAL.Component,
  series: ICAL.Component,
  originalStart: number,
): ICAL.Component | null {
  const exception = findException(root, series, originalStart);
  if (exception) root.removeSubcomponent(exception);
  return exception ?? null;
}

function findException(root: ICAL.Component, series: ICAL.Component, originalStart: number) {
  const uid = series.getFirstPropertyValue('uid');
  return root.getAllSubcomponents('vevent').find(event => {
    const scheduled = event.getFirstPropertyValue('recurrence-id');
    const isSame = scheduled instanceof ICAL.Time && instantOf(scheduled) === originalStart;
    return isSame && event.getFirstPropertyValue('uid') === uid;
  });
}

/** The text of a date that has one of its own, as if it were an event by itself. */
export function textOfDate(ics: string, originalStart: number): string {
  const { root, event } = openText(ics);
  return (findException(root, event, originalStart) ?? root).toString();
}

export function applyEditsToException(
  ics: string,
  recurrenceId: string,
  edits: ExceptionEdits,
): string {
  const { root } = findEvent(ics);
  if (root.name !== 'vcalendar') throw new Error('Invalid ICS: expected VCALENDAR root');
  const reduced = (text: string) => text.replace(/[^0-9TZ]/g, '');
  const exception = root.getAllSubcomponents('vevent').find(event => {
    const id = event.getFirstPropertyValue('recurrence-id');
    return id !== null && reduced(String(id)) === reduced(recurrenceId);
  });
  if (!exception) {
    throw new Error(`No exception VEVENT found with RECURRENCE-ID matching ${recurrenceId}`);
  }
  for (const name of ['summary', 'description', 'location'] as const) {
    const value = edits[name];
    if (value !== undefined) writeWords(exception, name, value);
  }
  if (edits.attendees) writeAttendees(exception, edits.attendees);
  if (edits.alarm) writeAlarm(exception, edits.alarm);
  if (edits.showAs) writeShowAs(exception, edits.showAs);
  const date = edits.timezone ? ownDate(exception) : null;
  if (date) writeTimes(root, exception, { ...date, timezone: edits.timezone });
  stampChange(exception);
  return root.toString();
}

/** The whole text after one of the dates was given new times that are meant for all. */
export function moveSeries(ics: string, originalStart: number, times: EventTimes): string {
  const { start, end, isAllDay = false, timezone } = times;
  checkTimes(times);
  const { root, event } = openText(ics);
  // First the exceptions: their dates are told by the clocks of the series as it was.
  tieExceptions(root, moveOfSeries(event, originalStart, start, { isAllDay, timezone }));
  const tied = root.toString();
  const moved = updateRecurringEventTimes(tied, originalStart, start, end, isAllDay, timezone);
  return withFollowingDates(ics, moved, timezone);
}

/**
 * A date with a text of its own goes along where it stands when the series has it, and gets the new length where it had
 * the former one.
 */
function withFollowingDates(before: string, after: string, timezone?: string): string {
  const [old, { root, event }] = [openText(before), openText(after)];
  const [former, series] = [timesOf(old.event), timesOf(event)];
  if (!former || !series) return after;
  const [formerDates, dates] = [old.root, root].map(text => eventsOf(text).filter(isException));
  for (const [index, date] of dates!.entries()) {
    const [own, times, place] = [ownDate(date), timesOf(date), placeInSeries(date, series)];
    if (!own || !times || place === null) continue;
    const isInPlace = own.start === placeInSeries(formerDates![index]!, former);
    const hasOtherKind = times.isAllDay !== series.isAllDay;
    if (hasOtherKind && !isInPlace) continue;
    const hasOwnLength = !hasOtherKind && lengthOf(times) !== lengthOf(former);
    const { days, seconds } = hasOwnLength ? times : series;
    const start = isInPlace ? place : own.start;
    // Whole days by the calendar, which may have 23 or 25 hours.
    const end = instantOfClock(clockAt(start, series.zone) + days * DAY, series.zone) + seconds;
    const newZone = isInPlace ? timezone : undefined;
    if (start === own.start && end === own.end && !hasOtherKind && !newZone) continue;
    writeDate(root, date, { start, end, isAllDay: series.isAllDay, timezone: newZone }, event);
    stampChange(date);
  }
  return root.toString();
}

/** When the series has a date that has a text of its own. */
function placeInSeries(date: ICAL.Component, series: SeriesTimes): number | null {
  const scheduled = date.getFirstPropertyValue('recurrence-id');
  return scheduled instanceof ICAL.Time ? startOfNamed(scheduled, series) : null;
}

const lengthOf = ({ days, seconds }: SeriesTimes) => days * DAY + seconds;

type SeriesTimes = NonNullable<ReturnType<typeof timesOf>>;

/** How the dates of a series are told after a change; without it, as before. */
type NewSeriesClock = Pick<EventTimes, 'isAllDay' | 'timezone'>;

/** What becomes of a series when one of its dates gets another start. */
function moveOfSeries(
  series: ICAL.Component,
  originalStart: number,
  start: number,
  change: NewSeriesClock,
): SeriesMove {
  const from = clockOfSeries(series);
  const to = changedClock(from, change);
  // By the clock: across a change of the clocks that is not the time between the two moments.
  const [before, after] = [clockInSeries(originalStart, from), clockInSeries(start, to)];
  const move = seriesMove(from, to, after - before);
  const [rule, ...others] = rulesOf(series);
  if (move.days === 0 || !rule || others.length > 0) return move;
  return { ...move, inMonths: monthMove(rule, from.start, before, after) };
}

/** Whole days count from 0 o'clock, also where clocks change at midnight and they begin at 1. */
function clockInSeries(instant: number, { zone, isAllDay }: SeriesClock): ClockTime {
  const clock = clockAt(instant, zone);
  return isAllDay ? Math.floor(clock / DAY) * DAY : clock;
}

/** Whole days are days of this computer's calendar. */
function clockOfSeries(series: ICAL.Component): SeriesClock & { readonly start: ClockTime } {
  const times = timesOf(series);
  if (!times) throw new Error('Invalid ICS: the event has no start');
  const { start, zone, isAllDay } = times;
  return { start, isAllDay, zone: isAllDay ? null : zone };
}

function changedClock(from: SeriesClock, change?: NewSeriesClock): SeriesClock {
  const { isAllDay = false, timezone } = change ?? (from as NewSeriesClock);
  if (isAllDay) return { isAllDay, zone: null };
  if (timezone) return { isAllDay, zone: zoneForWriting(timezone) };
  return { isAllDay, zone: from.isAllDay ? ICAL.Timezone.utcTimezone : from.zone };
}

/** By UTC, dates of a series that goes by any clock would stand beside it after a journey. */
const dateOfSeries = (clock: ClockTime, zone: ICAL.Timezone | null) =>
  zone === ICAL.Timezone.localTimezone
    ? clockValue(clock, zone)
    : timeValue(instantOfClock(clock, zone), false, null);

/** Ties single dates to a series that is about to move by this much on the clock. */
export function shiftInlineExceptions(
  ics: string,
  milliseconds: number,
  change?: NewSeriesClock,
): string {
  if (milliseconds === 0 && !change) return ics;
  const { root, event: series } = findEvent(ics);
  if (root.name !== 'vcalendar' || !series) return ics;
  const from = clockOfSeries(series);
  tieExceptions(root, seriesMove(from, changedClock(from, change), milliseconds / 1000));
  return root.toString();
}

function tieExceptions(root: ICAL.Component, move: SeriesMove): void {
  for (const event of root.getAllSubcomponents('vevent')) {
    const scheduled = event.getFirstPropertyValue('recurrence-id');
    if (!(scheduled instanceof ICAL.Time)) continue;
    const clock = movedClock(scheduled, move);
    const isDate = move.to.isAllDay || (scheduled.isDate && !move.from.isAllDay);
    setTime(event, 'recurrence-id', isDate ? dateValue(clock) : dateOfSeries(clock, move.to.zone));
    stampChange(event);
  }
}

/** Moves all dates as one of them was moved; those that were excluded stay excluded. */
export function updateRecurringEventTimes(
  ics: string,
  originalStart: number,
  start: number,
  end: number,
  isAllDay: boolean,
  timezone?: string,
): string {
  checkTimes({ start, end });
  const { root, event } = openText(ics);
  const move = moveOfSeries(event, originalStart, start, { isAllDay, timezone });
  const { to } = move;
  const newClock = movedStart(move);
  const newStart = instantOfClock(newClock, to.zone);
  writeTimes(root, event, { start: newStart, end: newStart + end - start, isAllDay, timezone });
  if (isAllDay) {
    // Whole days by the calendar, which may have 23 or 25 hours.
    const days = Math.max(1, Math.round((end - start) / DAY));
    setTime(event, 'dtend', dateValue(newClock + days * DAY));
  } else if (to.zone === ICAL.Timezone.localTimezone) {
    // In UTC, a series that goes by any clock would come an hour later in summer.
    setTime(event, 'dtstart', clockValue(newClock, to.zone));
    setTime(event, 'dtend', clockValue(newClock + end - start, to.zone));
  }
  for (const name of ['exdate', 'rdate']) {
    for (const property of event.getAllProperties(name)) moveTimes(property, move);
  }
  for (const property of event.getAllProperties('rrule')) {
    const rule = property.getFirstValue();
    if (rule instanceof ICAL.Recur) property.setValue(movedRule(rule, move));
  }
  stampChange(event, true);
  return root.toString();
}

function moveTimes(property: ICAL.Property, move: SeriesMove): void {
  const values = property
    .getValues()
    // They become as long as all others.
    .map(value => (value instanceof ICAL.Period ? value.start : value))
    .filter(value => value instanceof ICAL.Time);
  if (values.length !== property.getValues().length) return;
  const { from, to } = move;
  putTimes(
    property,
    values.map(time => {
      const clock = movedClock(time, move);
      const isDate = to.isAllDay || (time.isDate && !from.isAllDay);
      return isDate ? dateValue(clock) : clockValue(clock, to.zone!);
    }),
  );
}

import ICAL from 'ical.js';
import { type ClockTime, clockOf, DAY } from './clock';
import {
  addTime,
  clockValue,
  dateValue,
  describeZone,
  findEvent,
  namedZone,
  openText,
  putTime,
  sequenceOf,
  setTime,
  stampChange,
  timeValue,
} from './edited-text';
import { isException, isRepeating, timesOf } from './event-dates';
import { checkTimes, type Invitee, writeAttendees, writeTimes } from './event-text';
import { movedRule } from './moved-rule';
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
    describeForBothSeasons(root, event);
  } else {
    event.removeAllProperties('exdate');
    event.removeAllProperties('rdate');
  }
  stampChange(event, true);
  return root.toString();
}

/** An event that took place once may have come with the offset of its day alone. */
function describeForBothSeasons(root: ICAL.Component, event: ICAL.Component): void {
  const zone = namedZone(event);
  const described = root
    .getAllSubcomponents('vtimezone')
    .find(each => each.getFirstPropertyValue('tzid') === zone?.tzid);
  if (!zone || !described || described.getAllSubcomponents().length > 1) return;
  const start = event.getFirstPropertyValue('dtstart') as ICAL.Time;
  root.removeSubcomponent(described);
  describeZone(root, zone.tzid, new Date(instantOf(start) * 1000), true);
}

/** A date with a text of its own loses that too. */
export function addExclusionDate(ics: string, start: number, isAllDay: boolean): string {
  const { root, event } = openText(ics);
  addTime(event, 'exdate', timeValue(start, isAllDay, namedZone(event)));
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
  const scheduled = timeValue(originalStart, isAllDay, null);
  const recurrenceId = isAllDay
    ? basicTime(clockOf(scheduled)).slice(0, 8)
    : `${basicTime(clockOf(scheduled))}Z`;
  stampChange(event);
  if (root.name !== 'vcalendar') return { masterIcs: root.toString(), recurrenceId };

  const earlier = removeException(root, event, originalStart);
  const copy = earlier ?? new ICAL.Component(structuredClone(event.toJSON()) as never);
  for (const name of ['rrule', 'rdate', 'exdate']) copy.removeAllProperties(name);
  setTime(copy, 'recurrence-id', scheduled);
  writeTimes(copy, copy, { start, end, isAllDay });
  copy.updatePropertyWithValue('sequence', sequenceOf(event) + 1);
  stampChange(copy);
  root.addSubcomponent(copy);
  return { masterIcs: root.toString(), recurrenceId };
}

/** Takes out the text that stands for this date of the series; null when there was none. */
function removeException(
  root: ICAL.Component,
  series: ICAL.Component,
  originalStart: number,
): ICAL.Component | null {
  const uid = series.getFirstPropertyValue('uid');
  const exception = root.getAllSubcomponents('vevent').find(event => {
    const scheduled = event.getFirstPropertyValue('recurrence-id');
    const isSame = scheduled instanceof ICAL.Time && instantOf(scheduled) === originalStart;
    return isSame && event.getFirstPropertyValue('uid') === uid;
  });
  if (exception) root.removeSubcomponent(exception);
  return exception ?? null;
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
    if (value !== undefined) exception.updatePropertyWithValue(name, value);
  }
  if (edits.attendees) writeAttendees(exception, edits.attendees);
  stampChange(exception);
  return root.toString();
}

/**
 * By how much the clock time of a series changes when one of its dates is moved, in milliseconds. Across
 * a change of the clocks that is not the time between the two moments.
 */
export function shiftOfSeries(ics: string, originalStart: number, start: number): number {
  const { event } = openText(ics);
  const zone = zoneOfSeries(event);
  return (clockAt(start, zone) - clockAt(originalStart, zone)) * 1000;
}

const zoneOfSeries = (event: ICAL.Component) => timesOf(event)?.zone ?? null;

/** Ties single dates to a series that is moved by this much on the clock. */
export function shiftInlineExceptions(ics: string, milliseconds: number): string {
  if (milliseconds === 0) return ics;
  const { root, event: series } = findEvent(ics);
  if (root.name !== 'vcalendar' || !series) return ics;
  const zone = zoneOfSeries(series);
  for (const event of root.getAllSubcomponents('vevent')) {
    const scheduled = event.getFirstPropertyValue('recurrence-id');
    if (!(scheduled instanceof ICAL.Time)) continue;
    const shift = milliseconds / 1000;
    const moved = scheduled.isDate
      ? dateValue(clockOf(scheduled) + Math.round(shift / DAY) * DAY)
      : timeValue(instantOfClock(clockAt(instantOf(scheduled), zone) + shift, zone), false, null);
    setTime(event, 'recurrence-id', moved);
    stampChange(event);
  }
  return root.toString();
}

/** Moves all dates as one of them was moved; those that were excluded stay excluded. */
export function updateRecurringEventTimes(
  ics: string,
  originalStart: number,
  start: number,
  end: number,
  isAllDay: boolean,
): string {
  checkTimes({ start, end });
  const shift = shiftOfSeries(ics, originalStart, start) / 1000;
  const { root, event } = openText(ics);
  const times = timesOf(event);
  if (!times) throw new Error('Invalid ICS: the event has no start');
  const newClock = times.start + shift;
  const newStart = instantOfClock(newClock, times.zone);
  writeTimes(root, event, { start: newStart, end: newStart + end - start, isAllDay });
  if (isAllDay) {
    // Whole days by the calendar, which may have 23 or 25 hours.
    const days = Math.max(1, Math.round((end - start) / DAY));
    setTime(event, 'dtend', dateValue(newClock + days * DAY));
  }
  if (shift !== 0) {
    for (const name of ['exdate', 'rdate']) {
      for (const property of event.getAllProperties(name)) shiftTimes(property, shift);
    }
    for (const property of event.getAllProperties('rrule')) {
      const rule = property.getFirstValue();
      if (rule instanceof ICAL.Recur) property.setValue(movedRule(rule, times, shift));
    }
  }
  stampChange(event, true);
  return root.toString();
}

function shiftTimes(property: ICAL.Property, shift: number): void {
  const values = property.getValues().filter(value => value instanceof ICAL.Time);
  if (values.length !== property.getValues().length) return;
  const moved = values.map(time => movedTime(time, shift));
  if (moved.length === 1) putTime(property, moved[0]!);
  else property.setValues(moved);
}

function movedTime(time: ICAL.Time, shift: number): ICAL.Time {
  const clock: ClockTime = clockOf(time) + (time.isDate ? Math.round(shift / DAY) * DAY : shift);
  return time.isDate ? dateValue(clock) : clockValue(clock, time.zone);
}

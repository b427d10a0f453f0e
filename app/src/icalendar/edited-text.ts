import ICAL from 'ical.js';
import { parseCalendar } from './calendar-text';
import { type ClockTime, asDate } from './clock';
import { eventsOf } from './event-dates';
import { clockAt, timeZoneNamed } from './time-zones';
import { describedZone } from './zone-text';

/** What all changes of an event's text have in common. */

export interface EditedText {
  readonly root: ICAL.Component;
  /** The series, when there are single dates beside it. */
  readonly event: ICAL.Component;
}

export function findEvent(ics: string): { root: ICAL.Component; event: ICAL.Component | null } {
  const root = parseCalendar(ics);
  const events = root.name === 'vevent' ? [root] : root.getAllSubcomponents('vevent');
  // Servers keep any order.
  const series = events.find(event => !event.hasProperty('recurrence-id'));
  return { root, event: series ?? events[0] ?? null };
}

export function openText(ics: string): EditedText {
  const { root, event } = findEvent(ics);
  if (!event) throw new Error('Invalid ICS: no VEVENT component found');
  return { root, event };
}

export function stampChange(event: ICAL.Component, raisesSequence = false): void {
  event.updatePropertyWithValue('dtstamp', utcTime(Math.floor(Date.now() / 1000)));
  if (!raisesSequence || !event.hasProperty('sequence')) return;
  event.updatePropertyWithValue('sequence', sequenceOf(event) + 1);
}

export const sequenceOf = (event: ICAL.Component) =>
  Number.parseInt(String(event.getFirstPropertyValue('sequence')), 10) || 0;

/** What tells the organizer's program, and those of guests, which of two texts is the newer one. */
const VERSION = ['sequence', 'dtstamp'];

/**
 * Changes a text that stays as new as it was. Only the organizer writes newer ones: after any other change, the
 * organizer's next one would seem to be older. A single date that gets a text of its own is as new as the series.
 */
export function withSameVersion(ics: string, edit: (ics: string) => string): string {
  const kept = (name: string) => `x-kept-${name}`;
  // Under names that no edit knows, these stay with their event, also when that is copied or gets another date.
  const hidden = VERSION.reduce((text, name) => withRenamed(text, name, kept(name)), ics);
  return VERSION.reduce((text, name) => withRenamed(text, kept(name), name), edit(hidden));
}

function withRenamed(ics: string, name: string, newName: string): string {
  const root = parseCalendar(ics);
  for (const event of eventsOf(root)) {
    const value = event.getFirstPropertyValue(name);
    for (const each of [name, newName]) event.removeAllProperties(each);
    if (value !== null) event.addPropertyWithValue(newName, String(value));
  }
  return root.toString();
}

/** Programs and servers differ in where they put spaces. */
export const wordsIn = (event: ICAL.Component, name: string): string =>
  String(event.getFirstPropertyValue(name) ?? '')
    .replace(/\s+/g, ' ')
    .trim();

/** Null for UTC, for times that count wherever one is, and for whole days. */
export function namedZone(event: ICAL.Component, name = 'dtstart'): ICAL.Timezone | null {
  const time = event.getFirstPropertyValue(name);
  const zone = time instanceof ICAL.Time && !time.isDate ? time.zone : null;
  const isNamed = zone !== ICAL.Timezone.utcTimezone && zone !== ICAL.Timezone.localTimezone;
  return isNamed ? zone : null;
}

/** Whole days are days of this computer's calendar. */
export function timeValue(
  instant: number,
  isAllDay: boolean,
  zone: ICAL.Timezone | null,
): ICAL.Time {
  if (isAllDay) return dateValue(clockAt(Math.floor(instant), null));
  if (!zone) return utcTime(instant);
  return clockValue(clockAt(Math.floor(instant), zone), zone);
}

export function clockValue(clock: ClockTime, zone: ICAL.Timezone): ICAL.Time {
  const time = ICAL.Time.fromJSDate(asDate(clock), true);
  time.zone = zone;
  return time;
}

export function dateValue(clock: ClockTime): ICAL.Time {
  const date = asDate(clock);
  const [year, month, day] = [date.getUTCFullYear(), date.getUTCMonth() + 1, date.getUTCDate()];
  return new ICAL.Time({ year, month, day, isDate: true }, ICAL.Timezone.localTimezone);
}

const utcTime = (instant: number) => clockValue(Math.floor(instant), ICAL.Timezone.utcTimezone);

export function setTime(event: ICAL.Component, name: string, time: ICAL.Time): void {
  putTime(event.getFirstProperty(name) ?? event.addProperty(new ICAL.Property(name)), time);
}

export function addTime(event: ICAL.Component, name: string, time: ICAL.Time): void {
  putTime(event.addProperty(new ICAL.Property(name)), time);
}

export const putTime = (property: ICAL.Property, time: ICAL.Time) => putTimes(property, [time]);

/** All are of one kind, and of one zone. */
export function putTimes(property: ICAL.Property, times: readonly ICAL.Time[]): void {
  const [time] = times;
  if (!time) return;
  property.removeParameter('tzid');
  property.removeParameter('value');
  if (times.length === 1) property.setValue(time);
  else property.setValues([...times]);
  const { zone } = time;
  const isNamed = zone !== ICAL.Timezone.utcTimezone && zone !== ICAL.Timezone.localTimezone;
  if (!time.isDate && isNamed) property.setParameter('tzid', zone.tzid);
}

export function zoneForWriting(tzid: string): ICAL.Timezone {
  const zone = timeZoneNamed(tzid);
  if (!zone) throw new Error(`The time zone ${tzid} is not known`);
  return zone;
}

/** @param earliest in seconds, of all dates that go by the zone */
export function describeZone(root: ICAL.Component, tzid: string, earliest: number): void {
  const text = describedZone(tzid, new Date(earliest * 1000));
  root.addSubcomponent(new ICAL.Component(ICAL.parse(text) as unknown as string));
}

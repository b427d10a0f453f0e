import ICAL from 'ical.js';
import { addAlarm, keyOf, moveAlarms, shownAlarm, writeAlarm } from './alarms';
import {
  addTime,
  describeZone,
  findEvent,
  namedZone,
  openText,
  setTime,
  stampChange,
  timeValue,
  wordsIn,
  zoneForWriting,
} from './edited-text';
import { clockOf, DAY } from './clock';
import { eventsOf, isCalledOff, ownDate } from './event-dates';
import { nameOfPerson } from './event-organizer';
import { isAbbreviation, timeZoneNamed } from './time-zones';

/** Builds and changes the text of one event. What nobody asks to change stays as it is written. */

export type ShowAs = 'busy' | 'free' | 'tentative';

interface Person {
  readonly email: string;
  readonly name?: string;
}

export interface Invitee extends Person {
  readonly partstat?: string;
}

export interface NewEvent {
  readonly uid?: string;
  readonly summary: string;
  readonly start: Date;
  readonly end: Date;
  readonly isAllDay?: boolean;
  /** The id of the zone whose clocks the event goes by. */
  readonly timezone?: string;
  readonly description?: string;
  readonly location?: string;
  readonly organizer?: Person;
  readonly attendees?: readonly (Person & { readonly role?: string })[];
  readonly showAs?: ShowAs;
  /** A key of `ALARM_TRIGGERS`. */
  readonly alarm?: string;
  /** Such as "FREQ=WEEKLY". */
  readonly recurrenceRule?: string;
}

/** In seconds since 1970. */
export interface EventTimes {
  readonly start: number;
  readonly end: number;
  readonly isAllDay?: boolean;
  readonly timezone?: string;
}

export function generateUID(): string {
  const random = Math.random().toString(36).slice(2, 15);
  return `${Date.now().toString(36)}-${random}@quenby`;
}

export function createICSString(options: NewEvent): string {
  const { isAllDay = false, timezone, start, end, description, location, organizer } = options;
  const root = new ICAL.Component('vcalendar');
  root.addPropertyWithValue('prodid', '-//Quenby//Calendar//EN');
  root.addPropertyWithValue('version', '2.0');
  root.addPropertyWithValue('calscale', 'GREGORIAN');

  const event = new ICAL.Component('vevent');
  event.addPropertyWithValue('uid', options.uid || generateUID());
  event.addPropertyWithValue('summary', options.summary);
  const zone = timezone && !isAllDay ? zoneForWriting(timezone) : null;
  if (zone) describeZone(root, timezone!, start.getTime() / 1000);
  addTime(event, 'dtstart', timeValue(start.getTime() / 1000, isAllDay, zone));
  addTime(event, 'dtend', timeValue(end.getTime() / 1000, isAllDay, zone));
  if (description) event.addPropertyWithValue('description', description);
  if (location) event.addPropertyWithValue('location', location);
  if (organizer) addPerson(event, 'organizer', organizer, {});
  for (const attendee of options.attendees ?? []) {
    const role = attendee.role || 'REQ-PARTICIPANT';
    addPerson(event, 'attendee', attendee, { partstat: 'NEEDS-ACTION', role, rsvp: 'TRUE' });
  }
  if (options.showAs) writeShowAs(event, options.showAs);
  if (options.alarm) addAlarm(event, options.alarm);
  if (options.recurrenceRule) {
    event.addPropertyWithValue('rrule', ICAL.Recur.fromString(options.recurrenceRule));
  }
  stampChange(event);
  root.addSubcomponent(event);
  return root.toString();
}

function addPerson(
  event: ICAL.Component,
  kind: 'organizer' | 'attendee',
  { email, name }: Person,
  parameters: Readonly<Record<string, string>>,
): void {
  const person = new ICAL.Property(kind);
  person.setValue(`mailto:${email}`);
  if (name) person.setParameter('cn', name);
  for (const [key, value] of Object.entries(parameters)) person.setParameter(key, value);
  event.addProperty(person);
}

export function checkTimes({ start, end }: Pick<EventTimes, 'start' | 'end'>): void {
  if (typeof start !== 'number' || typeof end !== 'number' || Number.isNaN(start + end)) {
    throw new Error('Invalid timestamps: start and end must be numbers');
  }
  if (start < 0 || end < 0) throw new Error('Invalid timestamps: must be positive');
  if (end < start) {
    throw new Error('Invalid timestamps: end time must be after or equal to start time');
  }
}

export function updateEventTimes(ics: string, times: EventTimes): string {
  checkTimes(times);
  const { root, event } = openText(ics);
  writeTimes(root, event, times);
  stampChange(event, true);
  return root.toString();
}

export function writeTimes(root: ICAL.Component, event: ICAL.Component, times: EventTimes): void {
  const { start, end, isAllDay = false, timezone } = times;
  const chosen = timezone && !isAllDay ? zoneForWriting(timezone) : null;
  const zoneOf = (name: string) => chosen ?? namedZone(event, name);
  const [startZone, endZone] = [zoneOf('dtstart'), zoneOf('dtend') ?? zoneOf('dtstart')];
  moveAlarms(event, start - (ownDate(event)?.start ?? start));
  event.removeAllProperties('duration');
  setTime(event, 'dtstart', timeValue(start, isAllDay, startZone));
  setTime(event, 'dtend', timeValue(end, isAllDay, endZone));
  if (root.name !== 'vcalendar') return;
  if (chosen) {
    removeZones(root, timezone!);
    describeZone(root, timezone!, earliestStart(root));
  } else {
    for (const zone of new Set([startZone, endZone])) if (zone) renewZone(root, zone.tzid);
  }
}

const earliestStart = (root: ICAL.Component) =>
  Math.min(...eventsOf(root).map(event => ownDate(event)?.start ?? Infinity));

/**
 * Earlier versions described a zone by the offset of one day, or from its next change on: other programs
 * then show the event an hour off. A zone that no runtime knows stays as its calendar describes it.
 */
export function renewZone(root: ICAL.Component, tzid: string): void {
  const described = root
    .getAllSubcomponents('vtimezone')
    .find(zone => zone.getFirstPropertyValue('tzid') === tzid);
  if (!described || isAbbreviation(tzid) || !timeZoneNamed(tzid)) return;
  const earliest = earliestStart(root);
  const parts = described.getAllSubcomponents();
  const isBegun = parts.some(part => {
    const start = part.getFirstPropertyValue('dtstart');
    return start instanceof ICAL.Time && clockOf(start) <= earliest - DAY;
  });
  if (parts.length > 1 && isBegun) return;
  root.removeSubcomponent(described);
  describeZone(root, tzid, earliest);
}

export function renewZones(root: ICAL.Component): void {
  for (const zone of root.getAllSubcomponents('vtimezone')) {
    renewZone(root, String(zone.getFirstPropertyValue('tzid')));
  }
}

/** This one and those that nothing names any more. Single dates of a series may go by other clocks. */
function removeZones(root: ICAL.Component, tzid: string): void {
  const named = eventsOf(root).flatMap(event =>
    event.getAllProperties().map(property => property.getFirstParameter('tzid')),
  );
  for (const zone of root.getAllSubcomponents('vtimezone')) {
    const name = String(zone.getFirstPropertyValue('tzid'));
    if (name === tzid || !named.includes(name)) root.removeSubcomponent(zone);
  }
}

/** Null for a zone whose name alone does not tell its clocks. */
export function getEventTimezone(ics: string): string | null {
  const { event } = findEvent(ics);
  const tzid = event && namedZone(event)?.tzid;
  return tzid && !isAbbreviation(tzid) ? tzid : null;
}

/**
 * Changes what the event says, and each single date of a series that has said the same until now. What was written for
 * one date alone stays.
 */
function changeAll(
  ics: string,
  read: (event: ICAL.Component) => string,
  write: (event: ICAL.Component) => void,
): string {
  const { root, event } = openText(ics);
  const former = read(event);
  for (const each of eventsOf(root).filter(other => read(other) === former)) {
    write(each);
    stampChange(each);
  }
  return root.toString();
}

export function updateEventProperty(ics: string, name: string, value: string): string {
  const write = (event: ICAL.Component) => {
    if (['summary', 'description', 'location'].includes(name)) writeWords(event, name, value);
  };
  return changeAll(ics, event => wordsIn(event, name), write);
}

/** Other programs would go on showing their formatted copy of the old words, and write these back one day. */
export function writeWords(event: ICAL.Component, name: string, value: string): void {
  event.updatePropertyWithValue(name, value).removeParameter('altrep');
  if (name !== 'description') return;
  for (const copy of ['x-alt-desc', 'styled-description']) event.removeAllProperties(copy);
}

/** Whoever is invited to a series, or taken off its list, is so at each date that has guests of its own. */
export function updateAttendees(ics: string, attendees: readonly Invitee[]): string {
  const { root, event } = openText(ics);
  const former = guestsOf(event);
  const invited = attendees.filter(guest => !isAmong(former, guest));
  const leaves = (guest: Invitee) => isAmong(former, guest) && !isAmong(attendees, guest);
  for (const date of eventsOf(root).filter(other => other !== event)) {
    const own = guestsOf(date);
    // Everybody was taken off the list of that date.
    if (own.length === 0 && former.length > 0) continue;
    const added = invited.filter(guest => !isAmong(own, guest));
    if (added.length === 0 && !own.some(leaves)) continue;
    writeAttendees(date, [...own.filter(guest => !leaves(guest)), ...added]);
    stampChange(date);
  }
  writeAttendees(event, attendees);
  stampChange(event);
  return root.toString();
}

/** By the names with which `updateAttendees` finds them again. */
export function attendeesIn(ics: string): Invitee[] {
  const { event } = findEvent(ics);
  return event ? guestsOf(event) : [];
}

const guestsOf = (event: ICAL.Component): Invitee[] =>
  event.getAllProperties('attendee').map(person => ({ email: nameOfPerson(person) }));

export const isAmong = (guests: readonly Invitee[], { email }: Invitee): boolean =>
  guests.some(guest => guest.email.toLowerCase() === email.toLowerCase());

/** With one more guest at all dates. */
export function withGuest(ics: string, guest: Person): string {
  const { root } = openText(ics);
  for (const event of eventsOf(root)) {
    addPerson(event, 'attendee', guest, { partstat: 'NEEDS-ACTION', role: 'REQ-PARTICIPANT' });
  }
  return root.toString();
}

/** Whoever stays keeps what else is known of them: that they preside, or that they are a room. */
export function writeAttendees(event: ICAL.Component, attendees: readonly Invitee[]): void {
  const former = event.getAllProperties('attendee');
  event.removeAllProperties('attendee');
  for (const attendee of attendees) {
    const { email, partstat } = attendee;
    const known = former.find(
      property => nameOfPerson(property).toLowerCase() === email.toLowerCase(),
    );
    if (known) {
      const answer = known.getFirstParameter('partstat') || 'NEEDS-ACTION';
      if (partstat && partstat !== answer) known.setParameter('partstat', partstat);
      if (attendee.name) known.setParameter('cn', attendee.name);
      event.addProperty(known);
    } else {
      const unanswered = { partstat: partstat || 'NEEDS-ACTION', role: 'REQ-PARTICIPANT' };
      addPerson(event, 'attendee', attendee, { ...unanswered, rsvp: 'TRUE' });
    }
  }
}

export function setEventAlarm(ics: string, alarm: string): string {
  return changeAll(ics, wordsOfAlarm, event => writeAlarm(event, alarm));
}

function wordsOfAlarm(event: ICAL.Component): string {
  const alarm = shownAlarm(event);
  return (alarm && keyOf(alarm)) ?? String(alarm?.getFirstPropertyValue('trigger'));
}

export function getEventAlarm(ics: string): string {
  try {
    const { event } = findEvent(ics);
    const alarm = event && shownAlarm(event);
    return (alarm && keyOf(alarm)) ?? 'none';
  } catch {
    // A text that nobody can read has no alarm to show.
  }
  return 'none';
}

export function setEventShowAs(ics: string, showAs: ShowAs): string {
  const read = (event: ICAL.Component) => (isCalledOff(event) ? 'called off' : showAsOf(event));
  return changeAll(ics, read, event => writeShowAs(event, showAs));
}

export function writeShowAs(event: ICAL.Component, showAs: ShowAs): void {
  event.updatePropertyWithValue('transp', showAs === 'free' ? 'TRANSPARENT' : 'OPAQUE');
  event.updatePropertyWithValue('status', showAs === 'tentative' ? 'TENTATIVE' : 'CONFIRMED');
}

export function getEventShowAs(ics: string): ShowAs {
  try {
    const { event } = findEvent(ics);
    if (event) return showAsOf(event);
  } catch {
    // As above.
  }
  return 'busy';
}

function showAsOf(event: ICAL.Component): ShowAs {
  const text = (name: string) => String(event.getFirstPropertyValue(name) ?? '').toUpperCase();
  if (text('status') === 'TENTATIVE') return 'tentative';
  return text('transp') === 'TRANSPARENT' ? 'free' : 'busy';
}

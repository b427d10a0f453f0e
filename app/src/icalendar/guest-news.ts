import type ICAL from 'ical.js';
import { parseCalendar } from './calendar-text';
import { sequenceOf, stampChange } from './edited-text';
import {
  eventsOf,
  excludedDates,
  isCalledOff,
  isException,
  isRepeating,
  ownDate,
  timesOf,
} from './event-dates';
import { addressOfPerson } from './event-organizer';
import { spanOf } from './event-span';
import { renewZones } from './event-text';
import { wordsOf } from './organizer-news';
import { createRecurrenceException } from './series-text';

/** What guests have to hear when the organizer changes a meeting. */
export interface GuestNews {
  readonly method: 'REQUEST' | 'CANCEL';
  /** The whole event, or the one date that it is about. */
  readonly ics: string;
  readonly to: readonly string[];
}

/**
 * The letters that a change asks for: to those who come at another time or to another place, or who would miss the
 * link to a video call in the notes, to the newly invited, and to those who need not come any more. Past dates concern
 * nobody.
 *
 * @param after numbered as newer, by `newerThan`
 */
export const guestNews = (before: string, after: string): GuestNews[] =>
  newsOf(before, after, (was, is) => isMoved(was, is) || hasOtherWords(was, is));

/** Whether a change of somebody else's meeting is one that all others would have to know of. Notes are one's own. */
export const concernsOthers = (before: string, after: string): boolean =>
  newsOf(before, after, isMoved).length > 0;

type Comparison = (was: DateText | null, is: DateText | null) => boolean;

function newsOf(before: string, after: string, isChanged: Comparison): GuestNews[] {
  const [old, next] = [readMeeting(before), readMeeting(after)];
  const sequence = Math.max(...next.events.map(sequenceOf));
  const letters = (was: DateText | null, is: DateText | null): GuestNews[] => {
    const guests = is ? guestsOf(is.event) : [];
    const isLeftOut = (address: string) => !guests.some(guest => isSame(guest, address));
    const leftOut = was ? guestsOf(was.event).filter(isLeftOut) : [];
    return [
      ...(guests.length > 0 ? [{ method: 'REQUEST', ics: is!.text(), to: guests } as const] : []),
      ...(leftOut.length > 0
        ? [{ method: 'CANCEL', ics: calledOff(was!.text(), sequence), to: leftOut } as const]
        : []),
    ];
  };
  const ofDates = [...new Set([...old.ownDates, ...next.ownDates])].flatMap(date => {
    const [was, is] = [old.at(date), next.at(date)];
    const isAhead = [was, is].some(each => each && isStillToCome(each));
    return isAhead && isChanged(was, is) ? letters(was, is) : [];
  });
  const [wholeOld, wholeNext] = [old.whole(), next.whole()];
  if (!wholeOld || !wholeNext || !isChanged(wholeOld, wholeNext)) return ofDates;
  const isAhead = [wholeOld, wholeNext].some(
    each => isStillToCome(each) || (isRepeating(each.event) && goesOn(each)),
  );
  if (!isAhead) return [];
  const ofAll = letters(wholeOld, wholeNext);
  const hearOfAll = ofAll.flatMap(({ to }) => to);
  // Who comes to single dates only hears of these alone.
  const toOthers = ofDates.map(letter => ({
    ...letter,
    to: letter.to.filter(guest => !hearOfAll.some(address => isSame(address, guest))),
  }));
  return [...ofAll, ...toOthers.filter(({ to }) => to.length > 0)];
}

/**
 * An invitation as the calendar has the meeting by now. Another program may have changed it at the same time, and
 * guests must not come at an hour that did not last.
 */
export function asItStands(invitation: string, stored: string): string {
  const [told, now] = [readMeeting(invitation), readMeeting(stored)];
  const said = told.whole() ?? told.at(told.ownDates[0]!);
  const standing = told.whole() ? now.whole() : now.at(told.ownDates[0]!);
  if (!said || !standing || !isMoved(said, standing)) return invitation;
  // A text that is older than the letter has not heard of the change yet.
  if (sequenceOf(standing.event) < sequenceOf(said.event)) return invitation;
  const root = parseCalendar(standing.text());
  root.updatePropertyWithValue('method', 'REQUEST');
  return root.toString();
}

/**
 * The text of one date alone, as an invitation to it would be; null when it does not take place.
 *
 * @param date when the series would have it
 */
export function singleDate(ics: string, date: number): string | null {
  return readMeeting(ics).at(date)?.text() ?? null;
}

/** Who corrects the notes of a series that is long over has nothing to tell. */
const goesOn = ({ event }: DateText) =>
  (spanOf(event.parent ?? event)?.end ?? 0) * 1000 > Date.now();

const isStillToCome = ({ start }: DateText) => start * 1000 > Date.now();

const hasOtherWords: Comparison = (was, is) =>
  (was && wordsOf(was.event)) !== (is && wordsOf(is.event));

const isMoved: Comparison = (was, is) => (was && factsOf(was)) !== (is && factsOf(is));

/**
 * Programs of guests pass over a text whose number is not higher than that of the last one. Some know its time zones
 * from it alone.
 */
export function newerThan(ics: string, former: string): string {
  const latest = Math.max(0, ...eventsOf(parseCalendar(former)).map(sequenceOf));
  const root = parseCalendar(ics);
  for (const event of eventsOf(root)) {
    event.updatePropertyWithValue('sequence', Math.max(latest + 1, sequenceOf(event)));
    stampChange(event);
  }
  renewZones(root);
  return root.toString();
}

/** Guests without an organizer would not know whom to answer, and no server would ask them. */
export function withOrganizer(
  ics: string,
  { email, name }: { readonly email: string; readonly name?: string },
): string {
  const root = parseCalendar(ics);
  for (const event of eventsOf(root)) {
    if (event.hasProperty('organizer') || !event.hasProperty('attendee')) continue;
    const organizer = event.addPropertyWithValue('organizer', `mailto:${email}`);
    if (name) organizer.setParameter('cn', name);
  }
  return root.toString();
}

/** One date, or all that follow the series. */
interface DateText {
  readonly event: ICAL.Component;
  readonly start: number;
  /** Of all dates: how they follow each other. */
  readonly rhythm?: readonly string[];
  text(): string;
}

interface Meeting {
  readonly events: readonly ICAL.Component[];
  /** Null for a text of single dates alone. */
  whole(): DateText | null;
  /** Those that have a text of their own or don't take place, by when the series would have had them. */
  readonly ownDates: readonly number[];
  /** Null for a date that does not take place. */
  at(date: number): DateText | null;
}

function readMeeting(ics: string): Meeting {
  const events = eventsOf(parseCalendar(ics));
  const series = events.find(event => !isException(event)) ?? null;
  const own = new Map(
    events.filter(isException).map(event => [ownDate(event)?.scheduledStart ?? 0, event] as const),
  );
  const excluded = series ? excludedDates(series) : [];
  return {
    events,
    whole: () =>
      series && {
        event: series,
        start: startOf(series),
        rhythm: ['rrule', 'rdate'].flatMap(name => valuesOf(series, name).map(String)).sort(),
        text: () => ics,
      },
    ownDates: [...own.keys(), ...excluded],
    at(date) {
      const event = own.get(date);
      if (event && isCalledOff(event)) return null;
      if (event) return { event, start: startOf(event), text: () => withDateAlone(ics, date) };
      if (!series || excluded.includes(date)) return null;
      return {
        event: series,
        start: date,
        text: () => withDateAlone(withOwnText(ics, series, date), date),
      };
    },
  };
}

const startOf = (event: ICAL.Component) => ownDate(event)?.start ?? 0;

function withOwnText(ics: string, series: ICAL.Component, start: number): string {
  const { start: first, end, isAllDay } = ownDate(series)!;
  const length = end - first;
  const { masterIcs } = createRecurrenceException(ics, start, start, start + length, isAllDay);
  const root = parseCalendar(masterIcs);
  // Nothing has changed. With a number of its own, the date's next change would not seem newer to guests.
  for (const event of eventsOf(root)) {
    const isMeant = isException(event) && ownDate(event)?.scheduledStart === start;
    if (isMeant) event.updatePropertyWithValue('sequence', sequenceOf(series));
  }
  return root.toString();
}

function withDateAlone(ics: string, date: number): string {
  const root = parseCalendar(ics);
  for (const event of eventsOf(root)) {
    const isMeant = isException(event) && ownDate(event)?.scheduledStart === date;
    if (!isMeant) root.removeSubcomponent(event);
  }
  return root.toString();
}

function calledOff(ics: string, sequence: number): string {
  const root = parseCalendar(ics);
  for (const event of eventsOf(root)) {
    event.updatePropertyWithValue('status', 'CANCELLED');
    event.updatePropertyWithValue('sequence', sequence);
    // Two computers may give two letters one number: then the later one counts.
    stampChange(event);
  }
  return root.toString();
}

/** When, where and with whom. */
function factsOf({ event, start, rhythm }: DateText): string {
  const times = timesOf(event);
  const place = String(event.getFirstPropertyValue('location') ?? '').trim();
  const guests = guestsOf(event).map(address => address.toLowerCase());
  return JSON.stringify([
    ...[start, times?.isAllDay, times?.days, times?.seconds],
    ...[place, guests.sort(), rhythm],
  ]);
}

const valuesOf = (event: ICAL.Component, name: string) =>
  event.getAllProperties(name).flatMap(property => property.getValues());

function guestsOf(event: ICAL.Component): string[] {
  const organizer = event.getFirstProperty('organizer');
  const organizerAddress = organizer ? addressOfPerson(organizer) : '';
  return event
    .getAllProperties('attendee')
    .map(addressOfPerson)
    .filter(address => address !== '' && !isSame(address, organizerAddress));
}

const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

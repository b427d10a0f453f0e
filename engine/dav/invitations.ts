import ICAL from 'ical.js';
import { parseCalendar } from '../../app/src/icalendar/calendar-text';
import { asDate } from '../../app/src/icalendar/clock';
import { findEvent, putTimes } from '../../app/src/icalendar/edited-text';
import { endOfPeriod, eventsOf, isException, ownDate } from '../../app/src/icalendar/event-dates';
import { isOfSameOrganizer, organizerOf } from '../../app/src/icalendar/event-organizer';
import { isOvertaken } from '../../app/src/icalendar/organizer-news';
import { withDatesBack } from '../../app/src/icalendar/series-end';
import { clockAt, instantOf } from '../../app/src/icalendar/time-zones';
import {
  type ContentComponent,
  type ContentLine,
  parameterValues,
  readComponents,
  withParameter,
  writeComponent,
} from '../../app/src/utils/content-lines';
import { singleDates } from './single-dates';

/** The texts by which people invite each other to events, and answer (RFC 5546). */

/** Servers that know people by names of their own write the mail address beside them. */
export function addressOf(person: ContentLine): string {
  const names = [person.value, ...parameterValues(person, 'EMAIL')];
  const address = names.find(name => name.includes('@')) ?? person.value;
  return address
    .replace(/^mailto:/i, '')
    .trim()
    .toLowerCase();
}

export function methodOf(ics: string): string {
  const method = readComponents(ics)[0]?.lines.find(({ name }) => name === 'METHOD');
  return method?.value.trim().toUpperCase() || 'REQUEST';
}

/** What the first event says; the others are single dates of it. */
export function firstEvent(ics: string): ContentComponent | undefined {
  const [calendar] = readComponents(ics);
  return calendar?.name === 'VEVENT'
    ? calendar
    : calendar?.components.find(({ name }) => name === 'VEVENT');
}

export const valueIn = (event: ContentComponent | undefined, wanted: string) =>
  event?.lines.find(({ name }) => name === wanted)?.value.trim() ?? '';

/**
 * Whom the calendar server has told by itself: it writes that beside their names. People whom it
 * cannot reach get a number that begins with 3 or 5.
 */
export function servedBy(ics: string): Set<string> {
  const served = (readComponents(ics)[0]?.components ?? [])
    .flatMap(({ lines }) => lines)
    .filter(({ name }) => name === 'ATTENDEE' || name === 'ORGANIZER')
    .filter(line => /^[12]\./.test(parameterValues(line, 'SCHEDULE-STATUS')[0] ?? ''));
  return new Set(served.map(addressOf));
}

/**
 * As an event of the person's own calendar, with their answer in it. A date of a series that they have declined by
 * itself stays declined.
 */
export function withAnswer(ics: string, own: readonly string[], status: string): string {
  const [calendar] = readComponents(withStartsAlone(ics));
  if (!calendar) return ics;
  const events = calendar.components.filter(({ name }) => name === 'VEVENT');
  const series = events.find(each => valueIn(each, 'RECURRENCE-ID') === '');
  const toSeries = series && answerIn(series, own);
  const isAnswered = (event: ContentComponent) =>
    toSeries === undefined || toSeries === 'DECLINED' || answerIn(event, own) !== 'DECLINED';
  return writeComponent({
    ...calendar,
    lines: calendar.lines.filter(({ name }) => name !== 'METHOD'),
    components: calendar.components.map(each =>
      each.name === 'VEVENT' && isAnswered(each) ? answered(each, own, status) : each,
    ),
  });
}

/**
 * Notes names each date of a series with its end. Radicale refuses that, and telephones pass over it. By their starts
 * alone, the dates are as long as the first one.
 */
function withStartsAlone(ics: string): string {
  if (!/^RDATE.*PERIOD/im.test(ics)) return ics;
  const root = parseCalendar(ics);
  for (const event of eventsOf(root)) {
    const { start = 0, end = 0 } = ownDate(event) ?? {};
    for (const property of event.getAllProperties('rdate')) {
      const starts = property
        .getValues()
        .filter(value => value instanceof ICAL.Period)
        .filter(period => endOfPeriod(period) - instantOf(period.start) === end - start)
        .map(period => period.start);
      if (starts.length === property.getValues().length) putTimes(property, starts);
    }
  }
  return root.toString();
}

/**
 * An invitation to a list of people names the list alone. Who answers comes as one more guest.
 *
 * @param answer names nobody but them
 */
export function withAnswerer(invitation: string, answer: string): string {
  const [calendar] = readComponents(invitation);
  const guest = firstEvent(answer)?.lines.find(({ name }) => name === 'ATTENDEE');
  const events = calendar?.components.filter(({ name }) => name === 'VEVENT') ?? [];
  if (!calendar || !guest) return invitation;
  if (events.some(event => answerIn(event, [addressOf(guest)]) !== undefined)) return invitation;
  const components = calendar.components.map(each =>
    each.name === 'VEVENT' ? { ...each, lines: [...each.lines, guest] } : each,
  );
  return writeComponent({ ...calendar, components });
}

/** Empty where the person has said nothing yet, undefined where they are no guest. */
export function answerIn({ lines }: ContentComponent, own: readonly string[]): string | undefined {
  const self = lines.find(line => line.name === 'ATTENDEE' && own.includes(addressOf(line)));
  return self && (parameterValues(self, 'PARTSTAT')[0]?.toUpperCase() ?? '');
}

export function answered(event: ContentComponent, own: readonly string[], status: string) {
  const answer = (line: ContentLine) =>
    line.name === 'ATTENDEE' && own.includes(addressOf(line))
      ? withParameter(withParameter(line, 'PARTSTAT', status), 'RSVP', null)
      : line;
  return { ...event, lines: event.lines.map(answer) };
}

/** Whether the text speaks of single dates of a series, and not of the series. */
export function isOfSingleDates(ics: string): boolean {
  const events = eventsOf(parseCalendar(ics));
  return events.length > 0 && events.every(isException);
}

/** Whether who invites may change what the person's calendar has under that name. */
export function isOfOrganizer(invitation: string, stored: string): boolean {
  const [invited, known] = [invitation, stored].map(ics => findEvent(ics).event);
  return !!invited && !!known && isOfSameOrganizer(invited, known);
}

/** Whether one of these addresses has invited to the event. */
export function isOrganizedBy(addresses: readonly string[], ics: string): boolean {
  const { event } = findEvent(ics);
  return !!event && addresses.includes(organizerOf(event) ?? '');
}

/**
 * The person's series with their answer to the single dates that an invitation names. All others stay
 * as they are, and so does a date of which the calendar knows something newer. One that has gone since, as all dates were
 * moved, would stand beside the new ones.
 */
export function withAnsweredDates(
  stored: string,
  invitation: string,
  own: readonly string[],
  status: string,
): string {
  const [invited] = readComponents(invitation);
  if (!invited) return stored;
  const all = eventsOf(parseCalendar(stored)).find(event => !isException(event));
  const named = singleDates(invited, invitation, all);
  // Who has deleted a date and now comes after all would see it here alone: other programs leave out what is excluded.
  const series = status === 'DECLINED' ? stored : withDatesBack(stored, [...named.keys()]);
  const [calendar] = readComponents(series);
  if (!calendar) return series;
  const known = singleDates(calendar, series, all);
  const dates = [...named].flatMap(([date, { text, event }]) => {
    if (isOvertaken(series, event)) return [];
    const other = known.get(date)?.text;
    known.delete(date);
    return answered(other && sequenceOf(other) > sequenceOf(text) ? other : text, own, status);
  });
  const zones = calendar.components.filter(isZone).map(each => valueIn(each, 'TZID'));
  return writeComponent({
    ...calendar,
    components: [
      ...calendar.components.filter(each => isZone(each) || valueIn(each, 'RECURRENCE-ID') === ''),
      ...invited.components.filter(each => isZone(each) && !zones.includes(valueIn(each, 'TZID'))),
      ...[...known.values()].map(({ text }) => text),
      ...dates,
    ],
  });
}

export const isSeries = (event: ContentComponent) =>
  event.name === 'VEVENT' && valueIn(event, 'RECURRENCE-ID') === '';

/** Numbers are raised with each change of hour or place; the rest is told by when it was written. */
export function isLater(event: ContentComponent, other: ContentComponent | undefined): boolean {
  const raised = sequenceOf(event) - sequenceOf(other);
  return raised > 0 || (raised === 0 && valueIn(event, 'DTSTAMP') > valueIn(other, 'DTSTAMP'));
}

const isZone = ({ name }: ContentComponent) => name === 'VTIMEZONE';

export const sequenceOf = (event: ContentComponent | undefined) =>
  Number(valueIn(event, 'SEQUENCE')) || 0;

/** What the event says, for mail programs that know no calendars: without a word in any language. */
export function readableEvent(ics: string): string {
  const { event } = findEvent(ics);
  if (!event) return '';
  const text = (name: string) => String(event.getFirstPropertyValue(name) ?? '').trim();
  return [text('summary'), readableTime(event), text('location'), '', text('description')]
    .filter((line, index, lines) => line !== '' || (index === 3 && lines[4] !== ''))
    .join('\n');
}

function readableTime(event: ICAL.Component): string {
  const date = ownDate(event);
  const startDate = event.getFirstPropertyValue('dtstart');
  if (!date || !(startDate instanceof ICAL.Time)) return '';
  // The parser would count a length day by day, and some never end.
  const endDate = ICAL.Time.fromJSDate(asDate(clockAt(date.end, startDate.zone)), true);
  const day = (time: ICAL.Time) => time.toString().slice(0, 10);
  const clock = (time: ICAL.Time) => time.toString().slice(11, 16);
  if (startDate.isDate) {
    const last = endDate.clone();
    last.adjust(-1, 0, 0, 0);
    return day(last) > day(startDate) ? `${day(startDate)} – ${day(last)}` : day(startDate);
  }
  const end =
    day(endDate) === day(startDate) ? clock(endDate) : `${day(endDate)} ${clock(endDate)}`;
  const { tzid } = startDate.zone;
  const zone = tzid === 'floating' ? '' : ` (${tzid})`;
  return `${day(startDate)} ${clock(startDate)} – ${end}${zone}`;
}

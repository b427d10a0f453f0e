import ICAL from 'ical.js';
import { parseCalendar } from '../../app/src/icalendar/calendar-text';
import { eventsOf } from '../../app/src/icalendar/event-dates';
import {
  type ContentComponent,
  type ContentLine,
  parameterValues,
  readComponents,
  withParameter,
  writeComponent,
} from '../../app/src/utils/content-lines';

/** The texts by which people invite each other to events, and answer (RFC 5546). */

export const addressOf = ({ value }: Pick<ContentLine, 'value'>) =>
  value
    .replace(/^mailto:/i, '')
    .trim()
    .toLowerCase();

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

/** As an event of the person's own calendar, with their answer in it. */
export function withAnswer(ics: string, own: readonly string[], status: string): string {
  const [calendar] = readComponents(ics);
  if (!calendar) return ics;
  const answer = (line: ContentLine) =>
    line.name === 'ATTENDEE' && own.includes(addressOf(line))
      ? withParameter(withParameter(line, 'PARTSTAT', status), 'RSVP', null)
      : line;
  return writeComponent({
    ...calendar,
    lines: calendar.lines.filter(({ name }) => name !== 'METHOD'),
    components: calendar.components.map(each =>
      each.name === 'VEVENT' ? { ...each, lines: each.lines.map(answer) } : each,
    ),
  });
}

/** What the event says, for mail programs that know no calendars: without a word in any language. */
export function readableEvent(ics: string): string {
  const event = eventsOf(parseCalendar(ics))[0];
  if (!event) return '';
  const text = (name: string) => String(event.getFirstPropertyValue(name) ?? '').trim();
  return [text('summary'), readableTime(event), text('location'), '', text('description')]
    .filter((line, index, lines) => line !== '' || (index === 3 && lines[4] !== ''))
    .join('\n');
}

function readableTime(event: ICAL.Component): string {
  const { startDate, endDate } = new ICAL.Event(event);
  if (!startDate) return '';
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

import ICAL from 'ical.js';
import { parseCalendar } from '../../app/src/icalendar/calendar-text';
import { eventsOf, isException, ownDate, timesOf } from '../../app/src/icalendar/event-dates';
import { instantOf } from '../../app/src/icalendar/time-zones';

/**
 * Whether two texts of an event tell people the same: when, where, what and with whom. Guests answer,
 * and servers and programs write a good deal more beside that.
 */
export function isSameMeeting(one: string, other: string): boolean {
  if (one === other) return true;
  try {
    const [first, second] = [one, other].map(readMeeting) as [Meeting, Meeting];
    if (first.series !== second.series) return false;
    const dates = new Set([...first.dates.keys(), ...second.dates.keys()]);
    return [...dates].every(date => first.at(date) === second.at(date));
  } catch {
    return false;
  }
}

interface Meeting {
  readonly series: string;
  /** Of the dates that have a text of their own. */
  readonly dates: ReadonlyMap<number, string>;
  /** A guest's answer to one date gives it a text that says nothing new. */
  readonly at: (date: number) => string | undefined;
}

function readMeeting(ics: string): Meeting {
  const events = eventsOf(parseCalendar(ics));
  const series = events.find(event => !isException(event));
  const dates = new Map(
    events.filter(isException).flatMap(event => {
      const date = ownDate(event);
      return date ? [[date.scheduledStart, factsOf(event, date.start)] as const] : [];
    }),
  );
  return {
    series: series ? [factsOf(series, ownDate(series)?.start), ...rhythmOf(series)].join('\n') : '',
    dates,
    at: date => dates.get(date) ?? (series && factsOf(series, date)),
  };
}

function factsOf(event: ICAL.Component, start: number | undefined): string {
  const text = (name: string) =>
    String(event.getFirstPropertyValue(name) ?? '')
      .replace(/\s+/g, ' ')
      .trim();
  const times = timesOf(event);
  const people = [...event.getAllProperties('organizer'), ...event.getAllProperties('attendee')];
  return JSON.stringify([
    ...[start, times?.isAllDay, times?.days, times?.seconds],
    ...[text('summary'), text('location'), text('description')],
    text('status').toUpperCase() || 'CONFIRMED',
    [...new Set(people.map(addressOf))].sort(),
  ]);
}

/** Servers that know people by names of their own may put the address beside them. */
function addressOf(person: ICAL.Property): string {
  const names = [person.getFirstValue(), person.getFirstParameter('email')].map(String);
  const address = names.find(name => name.includes('@')) ?? names[0]!;
  return address
    .replace(/^mailto:/i, '')
    .trim()
    .toLowerCase();
}

function rhythmOf(series: ICAL.Component): string[] {
  return ['rrule', 'rdate', 'exdate'].map(name => {
    const values = series.getAllProperties(name).flatMap(property => property.getValues());
    const texts = values.map(value =>
      String(value instanceof ICAL.Time ? instantOf(value) : value),
    );
    return texts.sort().join();
  });
}

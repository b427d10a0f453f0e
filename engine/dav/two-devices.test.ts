import { expect, it, vi } from 'vitest';
import {
  editedDate,
  editedEvent,
  type EventForm,
  storedFields,
} from '../../app/src/calendar/event-form';
import type { EventOccurrence } from '../../app/src/calendar/occurrences';
import { Event } from '../../app/src/flux/models/event';
import { parseCalendar } from '../../app/src/icalendar/calendar-text';
import { datesInWindow, type EventDate, isException } from '../../app/src/icalendar/event-dates';
import { attendeesIn } from '../../app/src/icalendar/event-text';
import { addExclusionDate, textOfDate } from '../../app/src/icalendar/series-text';
import { Random } from '../../testing/mailbox/random';
import { merge } from './object-changes';

const series = (day: string, rule: string) =>
  [
    ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'BEGIN:VEVENT', 'UID:1'],
    ...['SUMMARY:Round', 'LOCATION:Hall'],
    ...[`DTSTART;TZID=Europe/Berlin:${day}T090000`, `DTEND;TZID=Europe/Berlin:${day}T100000`],
    ...[`RRULE:FREQ=${rule};COUNT=6`, 'ATTENDEE:mailto:ben@x.org', 'SEQUENCE:1', 'END:VEVENT'],
    ...['END:VCALENDAR', ''],
  ].join('\r\n');
const DAY = 86_400;
const YEAR = { start: Date.parse('2027-01-01') / 1000, end: Date.parse('2028-01-01') / 1000 };

const datesOf = (ics: string) =>
  datesInWindow(parseCalendar(ics), YEAR).sort(
    (one, other) => one.scheduledStart - other.scheduledStart,
  );

const guest = (name: string) => ({ email: `${name}@x.org`, name, partstat: 'NEEDS-ACTION' });

function formOf(ics: string, { start, end, component, scheduledStart }: EventDate): EventForm {
  const isAlone = isException(component);
  const words = (name: string) => String(component.getFirstPropertyValue(name) ?? '');
  const occurrence = isAlone ? { recurrenceIdStart: scheduledStart } : {};
  const guests = attendeesIn(isAlone ? textOfDate(ics, scheduledStart) : ics);
  return {
    ...{ title: words('summary'), location: words('location'), notes: '', start, end },
    ...{ allDay: false, attendees: guests.map(({ email }) => guest(email.split('@')[0]!)) },
    ...storedFields(new Event({ ics }), occurrence as EventOccurrence, 'Europe/Berlin'),
  };
}

const seen = (ics: string) =>
  datesOf(ics)
    .map(date => {
      const { start, end, title, location, attendees } = formOf(ics, date);
      return [start, end, title, location, ...attendees.map(({ email }) => email).sort()].join(' ');
    })
    .sort();

const CHANGES: Readonly<Record<string, (form: EventForm) => Partial<EventForm>>> = {
  title: () => ({ title: 'Concert' }),
  place: () => ({ location: 'Garden' }),
  times: ({ start, end }) => ({ start: start + 1800, end: end + 1800 }),
  day: ({ start, end }) => ({ start: start + DAY, end: end + DAY }),
  length: ({ end }) => ({ end: end + 900 }),
  guests: ({ attendees }) => ({ attendees: [...attendees, guest('cleo')] }),
};

interface Edit {
  readonly what: string;
  readonly isForAll: boolean;
  /** Which date, by its place among all. */
  readonly index: number;
}

/** Null where nobody could ask for that. */
function edited(ics: string, { what, isForAll, index }: Edit): string | null {
  const date = datesOf(ics)[index];
  if (!date || (isForAll && isException(date.component))) return null;
  if (what === 'deletion') return addExclusionDate(ics, date.scheduledStart, false);
  const form = formOf(ics, date);
  const after = { ...form, ...CHANGES[what]!(form) };
  return isForAll
    ? editedEvent(ics, form, after)
    : editedDate(ics, date.scheduledStart, form, after);
}

/** Dates go last, the latest one first: until then, all others are at their places. */
const turnOf = ({ what, index }: Edit) => (what === 'deletion' ? 6 - index : 0);

it.each([
  ['20270302', 'WEEKLY'],
  ['20270201', 'MONTHLY;BYDAY=1MO'],
])('two devices apart make of a series from %s, %s, what one would', (...written) => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const whole = series(...written);
  const random = new Random(1);
  const edit = (what: string, isForAll = random.chance(0.5)): Edit => ({
    ...{ what, isForAll, index: random.below(6) },
  });
  let count = 0;
  for (let round = 0; round < 200; round += 1) {
    const [first, second, third] = random.shuffled(Object.keys(CHANGES)) as [
      string,
      string,
      string,
    ];
    // Many programs give a single date the same number as the series.
    const before = (edited(whole, edit(first)) ?? whole).replace(/SEQUENCE:\d/g, 'SEQUENCE:1');
    const one = random.chance(0.3) ? edit('deletion', false) : edit(second, true);
    const other = random.chance(0.3) ? edit('deletion', false) : edit(third);
    // The times of a series and its length are one thing.
    if ([one.what, other.what].every(what => ['times', 'day', 'length'].includes(what))) continue;
    // What one has deleted, and the other has changed, stays.
    if (!one.isForAll && !other.isForAll && one.index === other.index) continue;
    const [here, there] = [edited(before, one), edited(before, other)];
    const [earlier, last] = [one, other].sort((a, b) => turnOf(a) - turnOf(b)) as [Edit, Edit];
    const between = edited(before, earlier);
    const expected = between && edited(between, last);
    if (!here || !there || !expected) continue;
    count += 1;
    for (const [ours, theirs] of [
      [here, there],
      [there, here],
    ] as const) {
      const { text, isConflict } = merge(before, ours, theirs, 'theirs');
      const told = JSON.stringify([first, one, other]);
      expect([seen(text), isConflict], told).toEqual([seen(expected), false]);
    }
  }
  expect(count).toBeGreaterThan(100);
});

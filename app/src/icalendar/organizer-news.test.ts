import { expect, it } from 'vitest';
import { hasNewsFor } from './organizer-news';

const event = (sequence: number, ...lines: string[]) =>
  ['BEGIN:VEVENT', 'UID:1', `SEQUENCE:${sequence}`, 'DTSTART:20270104T090000Z']
    .concat(lines, 'END:VEVENT')
    .join('\r\n');
const series = (sequence: number, ...lines: string[]) =>
  event(sequence, 'RRULE:FREQ=WEEKLY', ...lines);
const date = (sequence: number, ...lines: string[]) =>
  event(sequence, 'RECURRENCE-ID:20270111T090000Z', ...lines);
const calendar = (...events: string[]) =>
  ['BEGIN:VCALENDAR', ...events, 'END:VCALENDAR'].join('\r\n');

it.each([
  ['a moved series', [date(5), series(1)], [series(2), date(5)], true],
  ['a moved date', [date(1), series(1)], [series(1), date(2)], true],
  ['a date that got a text of its own', [series(1)], [series(1), date(2)], true],
  ['what the calendar has', [date(5), series(1)], [series(1), date(5)], false],
  ['the former series and its date', [series(3)], [series(1), date(5)], false],
  [
    'a date that the person has deleted',
    [series(1, 'EXDATE:20270111T090000Z')],
    [series(1), date(2)],
    false,
  ],
  [
    'another room under the same number',
    [series(0, 'DTSTAMP:20270101T080000Z', 'LOCATION:Room 4')],
    [series(0, 'DTSTAMP:20270101T090000Z', 'LOCATION:Room 5')],
    true,
  ],
  [
    'the room before that',
    [series(0, 'DTSTAMP:20270101T090000Z', 'LOCATION:Room 5')],
    [series(0, 'DTSTAMP:20270101T080000Z', 'LOCATION:Room 4')],
    false,
  ],
  [
    'the same once more',
    [series(0, 'DTSTAMP:20270101T080000Z')],
    [series(0, 'DTSTAMP:20270101T090000Z')],
    false,
  ],
])('tells whether %s is new', (_, stored, sent, isNew) => {
  expect(hasNewsFor(calendar(...stored), calendar(...sent))).toBe(isNew);
});

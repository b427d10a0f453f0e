import { expect, it } from 'vitest';
import {
  addExclusionDate,
  applyEditsToException,
  createRecurrenceException,
  moveSeries,
} from './series-text';
import { updateAttendees, updateEventProperty, updateEventTimes } from './event-text';
import { endSeries } from './series-end';
import { concernsOthers, guestNews, newerThan } from './guest-news';
import { createVTIMEZONEString } from './zone-text';

const at = (text: string) => Date.parse(`${text}:00Z`) / 1000;
const meeting = (...lines: string[]) =>
  [
    ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'BEGIN:VEVENT', 'UID:1', 'SUMMARY:Plans'],
    'DTSTAMP:20010101T000000Z',
    ...['DTSTART:20300107T090000Z', 'DTEND:20300107T100000Z', 'ORGANIZER:mailto:ann@x.org'],
    ...['ATTENDEE:mailto:Ann@x.org', 'ATTENDEE:mailto:Ben@x.org', ...lines],
    ...['END:VEVENT', 'END:VCALENDAR'],
  ].join('\r\n');
const weekly = meeting('RRULE:FREQ=WEEKLY', 'SEQUENCE:4');
const [start, end] = [at('2030-01-14T13:00'), at('2030-01-14T14:00')];
const first = at('2030-01-07T09:00');
const second = at('2030-01-14T09:00');
const cleo = { email: 'cleo@x.org' };

const numberOf = (ics: string) =>
  Math.max(0, ...[...ics.matchAll(/SEQUENCE:(\d+)/g)].map(([, number]) => Number(number)));
const times = (ics: string) => updateEventTimes(ics, { start, end });
const oneDate = (ics: string) =>
  createRecurrenceException(ics, second, start, end, false).masterIcs;

it.each<[string, string, (ics: string) => string, string[]]>([
  ['new times', meeting(), times, ['REQUEST to Ben@x.org']],
  [
    'another guest',
    meeting(),
    ics => updateAttendees(ics, [cleo]),
    ['REQUEST to cleo@x.org', 'CANCEL to Ben@x.org'],
  ],
  [
    'a link in the notes',
    meeting(),
    ics => updateEventProperty(ics, 'description', 'https://call.example'),
    ['REQUEST to Ben@x.org'],
  ],
  ['a title in other spaces', meeting(), ics => updateEventProperty(ics, 'summary', 'Plans '), []],
  [
    'a past meeting',
    meeting().replaceAll('20300107', '20200107'),
    ics => ics.replace('T09', 'T08'),
    [],
  ],
  [
    'a series that is over',
    weekly.replaceAll('20300107', '20200107').replace('WEEKLY', 'WEEKLY;COUNT=9'),
    ics => updateEventProperty(ics, 'description', 'It was fun'),
    [],
  ],
  ['all dates', weekly, ics => moveSeries(ics, second, { start, end }), ['REQUEST to Ben@x.org']],
  ['one date', weekly, oneDate, ['REQUEST to Ben@x.org of 20300114T090000Z']],
  ['an end after some dates', weekly, ics => endSeries(ics, second), ['REQUEST to Ben@x.org']],
  ['an end after the first date', weekly, ics => endSeries(ics, first), ['REQUEST to Ben@x.org']],
  [
    'a date less',
    weekly,
    ics => addExclusionDate(ics, second, false),
    ['CANCEL to Ben@x.org of 20300114T090000Z'],
  ],
  [
    'a date less that was called off before',
    oneDate(weekly).replace(/(?=RECURRENCE-ID)/, 'STATUS:CANCELLED\r\n'),
    ics => addExclusionDate(ics, second, false),
    [],
  ],
])('tells the guests of %s, and again when it is undone', (_, before, edit, letters) => {
  const describe = (from: string, to: string) =>
    guestNews(from, to).map(({ method, to: guests, ics }) => {
      // A single date comes alone, and what comes later has the higher number.
      expect(ics.match(/BEGIN:VEVENT/g)).toHaveLength(1);
      expect(numberOf(ics)).toBeGreaterThan(numberOf(from));
      expect(ics).toMatch(/DTSTAMP:(?!2001)/);
      const date = /RECURRENCE-ID:(\S+)/.exec(ics)?.[1];
      return `${method} to ${guests.join()}${date ? ` of ${date}` : ''}`;
    });
  const after = newerThan(edit(before), before);
  expect(describe(before, after)).toEqual(letters);
  const undone = newerThan(before, after);
  expect(guestNews(after, undone)).toHaveLength(letters.length);
  describe(after, undone);
  const again = newerThan(edit(undone), undone);
  const [last, next] = [guestNews(after, undone), guestNews(undone, again)].map(news =>
    news.map(({ ics }) => numberOf(ics)),
  );
  expect(next!.every((number, index) => number > last![index]!)).toBe(true);
});

it.each([
  [
    'notes of one’s own',
    (ics: string) => updateEventProperty(ics, 'description', 'Bring tea'),
    false,
  ],
  ['another time', times, true],
])('knows that %s in somebody else’s meeting concern others: %s', (_, edit, expected) => {
  expect(concernsOthers(meeting(), edit(meeting()))).toBe(expected);
});

it('calls off a date that ends with its series also for who was to come to it alone', () => {
  const third = at('2030-01-21T09:00');
  const date = createRecurrenceException(weekly, third, third, third + 3600, false);
  const guests = { attendees: [cleo] };
  const before = applyEditsToException(date.masterIcs, date.recurrenceId, guests);
  const after = newerThan(endSeries(before, second), before);
  const lettersOf = (from: string, to: string) =>
    guestNews(from, to).map(({ method, to: [guest] }) => `${method} to ${guest}`);
  expect(lettersOf(before, after)).toEqual(['REQUEST to Ben@x.org', 'CANCEL to cleo@x.org']);
  const undone = newerThan(before, after);
  expect(lettersOf(after, undone)).toEqual(['REQUEST to Ben@x.org', 'REQUEST to cleo@x.org']);
});

it('tells the hour in both seasons, also where an earlier version has written but one', () => {
  const zone = createVTIMEZONEString('Europe/Berlin', new Date('2030-01-07'));
  const before = meeting('RRULE:FREQ=WEEKLY')
    .replaceAll(/DT(START|END):(\w+)Z/g, 'DT$1;TZID=Europe/Berlin:$2')
    .replace('BEGIN:VEVENT', `${zone}\r\nBEGIN:VEVENT`);
  const [news] = guestNews(before, newerThan(updateAttendees(before, [cleo]), before));
  expect(news!.ics.match(/TZOFFSETTO.*/g)?.map(line => line.trim())).toEqual([
    ...['TZOFFSETTO:+0200', 'TZOFFSETTO:+0100'],
  ]);
});

/*
 * Checks which dates datesInWindow finds for calendar texts written in the tests, and which span
 * spanOf gives for them. Lines of events are joined into a text, parsed by parseCalendar and asked
 * for a window, and the resulting instants are compared as UTC text cut to the minute. Where the
 * computer's own zone matters, a test sets TZ first, since whole days begin at local midnight. Two
 * series with huge or high counts must also be answered within a second.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { parseCalendar } from './calendar-text';
import { datesInWindow } from './event-dates';
import { spanOf } from './event-span';

// Without this, the zone set by one test would still apply to the tests after it.
afterEach(() => vi.unstubAllEnvs());

/**
 * All events share one UID, so an event with a RECURRENCE-ID counts as a changed date of the
 * series beside it.
 */
const calendar = (...events: string[][]) =>
  parseCalendar(
    [
      'BEGIN:VCALENDAR',
      ...events.flatMap(lines => ['BEGIN:VEVENT', 'UID:1', ...lines, 'END:VEVENT']),
      'END:VCALENDAR',
    ].join('\r\n'),
  );

/**
 * The numbers from 0 to below the end: upTo(3) gives "0,1,2".
 */
const upTo = (end: number) => Array.from({ length: end }, (_, number) => number).join();
const EACH_SECOND = `BYHOUR=${upTo(24)};BYMINUTE=${upTo(60)};BYSECOND=${upTo(60)}`;

/**
 * A day without a time is read as midnight in UTC, whatever TZ says.
 */
const seconds = (text: string) => Date.parse(text) / 1000;
const text = (instant: number) => new Date(instant * 1000).toISOString().slice(0, 16);

function starts(events: string[][], from: string, to: string) {
  const window = { start: seconds(from), end: seconds(to) };
  return datesInWindow(calendar(...events), window).map(({ start }) => text(start));
}

describe.each(['America/New_York', 'Europe/Berlin', 'Asia/Kolkata', 'Pacific/Auckland'])(
  'with a computer in %s',
  zone => {
    it('a meeting keeps the time of its own place when the clocks change', () => {
      vi.stubEnv('TZ', zone);
      const daily = ['DTSTART;TZID=Europe/Berlin:20150101T090000', 'RRULE:FREQ=DAILY'];
      // Nine o'clock in Berlin is 08:00 UTC on the 29th, and 07:00 on the 30th, when summer time
      // has begun.
      expect(starts([daily], '2025-03-29', '2025-03-31')).toEqual([
        '2025-03-29T08:00',
        '2025-03-30T07:00',
      ]);
    });

    it('a whole day lasts from midnight to midnight here, also with 23 or 25 hours', () => {
      vi.stubEnv('TZ', zone);
      // Read by the computer's clocks, so TZ has to be set before. In New York midnight(9) and
      // midnight(10) are only 23 hours apart.
      const midnight = (day: number) => new Date(2025, 2, day).getTime() / 1000;
      const year = { start: midnight(1), end: midnight(31) };
      const dates = datesInWindow(
        calendar(['DTSTART;VALUE=DATE:20250301', 'RRULE:FREQ=DAILY;COUNT=30']),
        year,
      );
      expect(dates.map(({ start, end }) => [start, end])).toEqual(
        Array.from({ length: 30 }, (_, index) => [midnight(index + 1), midnight(index + 2)]),
      );
      expect(dates.every(({ isAllDay }) => isAllDay)).toBe(true);
    });
  },
);

// The first three name the same instant by different clocks. The last names only a day and takes
// 17:00 in Berlin from the series, which is 15:00 UTC too.
it.each([
  'RDATE:20240710T150000Z',
  'RDATE;TZID=America/New_York:20240710T110000',
  'RDATE;TZID=Europe/Berlin:20240710T170000',
  'RDATE;VALUE=DATE:20240710',
])('a further date takes place when it is named, as in %s', named => {
  const series = ['DTSTART;TZID=Europe/Berlin:20240101T170000', 'DURATION:PT1H', named];
  expect(starts([series], '2024-07-01', '2024-08-01')).toEqual(['2024-07-10T15:00']);
});

it.each(['Europe/Berlin', 'America/New_York', 'Pacific/Auckland'])(
  'knows in %s which whole days another program has left out, and which is the last',
  zone => {
    vi.stubEnv('TZ', zone);
    const days = (...lines: string[]) =>
      datesInWindow(calendar(['DTSTART;VALUE=DATE:20270111', ...lines]), {
        start: seconds('2027-01-01'),
        end: seconds('2027-02-01'),
      }).map(({ start }) => new Date(start * 1000).getDate());
    // The second one is midnight of the 12th in Berlin. In New York it is 18:00 on the 11th, no
    // midnight there, so half a day is added to its UTC time and the 12th comes out again.
    for (const left of [
      'EXDATE;TZID=Europe/Berlin:20270112T000000',
      'EXDATE:20270111T230000Z',
      'EXDATE;VALUE=DATE:20270112',
    ]) {
      // The date left out still counts towards COUNT, so no 14th takes its place.
      expect(days('RRULE:FREQ=DAILY;COUNT=3', left)).toEqual([11, 13]);
    }
    // The first is midnight of the 13th in Berlin. The last second of a day stands for that day
    // itself; half a day more would make it the 14th.
    for (const last of ['20270112T230000Z', '20270113T235959Z', '20270113', '20270113T000000']) {
      expect(days(`RRULE:FREQ=DAILY;UNTIL=${last}`)).toEqual([11, 12, 13]);
    }
  },
);

describe('a series', () => {
  const weekly = ['DTSTART:20240101T090000Z', 'DTEND:20240101T100000Z', 'RRULE:FREQ=WEEKLY'];

  it('leaves out excluded dates and shows changed ones where they are now', () => {
    const moved = ['RECURRENCE-ID:20240115T090000Z', 'DTSTART:20240117T120000Z'];
    const events = [[...weekly, 'EXDATE:20240108T090000Z'], moved];
    // Dates of the series come first, in order, and changed ones after them, so the 17th follows
    // the 22nd.
    expect(starts(events, '2024-01-01', '2024-01-23')).toEqual([
      '2024-01-01T09:00',
      '2024-01-22T09:00',
      '2024-01-17T12:00',
    ]);
  });

  // UNTIL includes a date at that very moment; one second earlier loses the 15th. COUNT includes
  // the event's own start.
  it.each([
    ['UNTIL=20240115T090000Z', 3],
    ['UNTIL=20240115', 3],
    ['UNTIL=20240115T085959Z', 2],
    ['COUNT=2', 2],
  ])('with %s has %i dates', (end, count) => {
    const [start, until, rule] = weekly;
    const events = [[start!, until!, `${rule};${end}`]];
    expect(starts(events, '2023-12-01', '2024-12-01')).toHaveLength(count);
  });

  it('has further dates that are named one by one', () => {
    const events = [['DTSTART:20240101T090000Z', 'RDATE:20240105T090000Z,20240103T090000Z']];
    expect(starts(events, '2024-01-02', '2024-02-01')).toEqual([
      '2024-01-03T09:00',
      '2024-01-05T09:00',
    ]);
  });
});

// The file gives each of these names five hours ahead of UTC, so 04:00 shows that its rules were
// used, and another time that the name was recognized.
it.each([
  ['W. Europe Standard Time', '2025-07-01T07:00'],
  ['/example.org/20050126_1/Europe/Berlin', '2025-07-01T07:00'],
  ['tzone://Microsoft/Utc', '2025-07-01T09:00'],
  ['Our Office', '2025-07-01T04:00'], // only the file knows it
])('finds the zone %s', (tzid, expected) => {
  const root = parseCalendar(
    `BEGIN:VCALENDAR
BEGIN:VTIMEZONE
TZID:${tzid}
BEGIN:STANDARD
DTSTART:19700101T000000
TZOFFSETFROM:+0500
TZOFFSETTO:+0500
END:STANDARD
END:VTIMEZONE
BEGIN:VEVENT
DTSTART;TZID=${tzid}:20250701T090000
END:VEVENT
END:VCALENDAR`.replaceAll('\n', '\r\n'),
  );
  const [date] = datesInWindow(root, { start: 0, end: seconds('2030-01-01') });
  expect(text(date!.start)).toBe(expected);
});

it('goes by the clocks of a zone that only the file knows, which change at a named time', () => {
  const clocks = (name: string, offsets: string, day: string) =>
    `BEGIN:${name}
DTSTART:19500101T020000
${offsets}
RRULE:FREQ=YEARLY;BYMINUTE=0;BYHOUR=2;${day}
END:${name}`;
  const root = parseCalendar(
    `BEGIN:VCALENDAR
BEGIN:VTIMEZONE
TZID:Eastern
${clocks('STANDARD', 'TZOFFSETFROM:-0400\nTZOFFSETTO:-0500', 'BYDAY=1SU;BYMONTH=11')}
${clocks('DAYLIGHT', 'TZOFFSETFROM:-0500\nTZOFFSETTO:-0400', 'BYDAY=2SU;BYMONTH=3')}
END:VTIMEZONE
BEGIN:VEVENT
DTSTART;TZID="Eastern":20270106T090000
RRULE:FREQ=MONTHLY;INTERVAL=6;COUNT=2
END:VEVENT
END:VCALENDAR`.replaceAll('\n', '\r\n'),
  );
  const dates = datesInWindow(root, { start: 0, end: seconds('2030-01-01') });
  // Nine o'clock is 14:00 UTC at five hours behind in January, and 13:00 at four hours behind in
  // July.
  expect(dates.map(({ start }) => text(start))).toEqual(['2027-01-06T14:00', '2027-07-06T13:00']);
});

// A count above 5000 is not followed, so the first rule may still yield dates in 2026, though its
// count would run out in 1998. The second is counted from its start: 5000 hourly dates end in July
// 1970.
it.each([
  ['FREQ=SECONDLY;COUNT=900000000', 86_400],
  ['FREQ=SECONDLY;COUNT=5000;BYMINUTE=0;BYSECOND=0', 0],
])('answers soon for %s since 1970', (rule, most) => {
  const start = performance.now();
  const dates = starts([['DTSTART:19700101T000000Z', `RRULE:${rule}`]], '2026-01-01', '2026-01-02');
  expect(dates.length).toBeLessThanOrEqual(most);
  expect(performance.now() - start).toBeLessThan(1000);
});

// There is no 30 February, so that series spans only its own start. The endless length of the
// period is cut to 365,000 days, which leads to the year 3023.
it.each([
  [['DTSTART:20240101T090000Z', 'DURATION:PT1H'], '2024-01-01T09:00 2024-01-01T10:00'],
  [['DTSTART:20240101T090000Z', 'RRULE:FREQ=DAILY'], '2024-01-01T09:00 2100-01-01T00:00'],
  [
    ['DTSTART:20240101T090000Z', 'RRULE:FREQ=DAILY;BYMONTH=2;BYMONTHDAY=30'],
    '2024-01-01T09:00 2024-01-01T09:00',
  ],
  [
    ['DTSTART:20240101T090000Z', 'RRULE:FREQ=DAILY;COUNT=3', 'RDATE:20250101T090000Z'],
    '2024-01-01T09:00 2025-01-03T00:00',
  ],
  // Nobody means these, but any invitation may bring them.
  [
    ['DTSTART:20240101T090000Z', 'RDATE;VALUE=PERIOD:20240102T090000Z/P99999999999999W'],
    '2024-01-01T09:00 3023-05-07T09:00',
  ],
  [
    ['DTSTART:20240101T090000Z', `RRULE:FREQ=YEARLY;BYDAY=MO,TU,WE;${EACH_SECOND}`],
    '2024-01-01T09:00 2100-01-01T00:00',
  ],
])('the span of %j is %s', (lines, expected) => {
  const { start, end } = spanOf(calendar(lines))!;
  expect(`${text(start)} ${text(end)}`).toBe(expected);
});

it('the span reaches to dates that were moved beyond the end, and to days of other places', () => {
  const moved = ['RECURRENCE-ID;VALUE=DATE:20240102', 'DTSTART;VALUE=DATE:20250601'];
  const { start, end } = spanOf(
    calendar(['DTSTART;VALUE=DATE:20240101', 'RRULE:FREQ=DAILY;COUNT=2'], moved),
  )!;
  // The first of January begins at this moment where clocks are 14 hours ahead of UTC. The moved
  // day, 1 June, ends at noon UTC on the 2nd where they are 12 hours behind.
  expect(start).toBeLessThanOrEqual(seconds('2023-12-31T10:00Z'));
  expect(end).toBeGreaterThanOrEqual(seconds('2025-06-02T12:00Z'));
});

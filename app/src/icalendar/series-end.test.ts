import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { parseCalendar } from './calendar-text';
import { datesInWindow } from './event-dates';
import { endSeries, hasEarlierDates } from './series-end';

beforeEach(() => vi.stubEnv('TZ', 'Europe/Berlin'));
afterEach(() => vi.unstubAllEnvs());

const at = (text: string) => Date.parse(text) / 1000;
const event = (...lines: string[]) => ['BEGIN:VEVENT', 'UID:1', ...lines, 'END:VEVENT'];
const calendar = (lines: readonly string[], ...dates: readonly string[][]) =>
  ['BEGIN:VCALENDAR', ...event(...lines), ...dates.flatMap(date => event(...date))]
    .concat('END:VCALENDAR')
    .join('\r\n');
const starts = (ics: string) =>
  datesInWindow(parseCalendar(ics), { start: at('1950-01-01'), end: at('2026-07-01') }).map(
    ({ start }) => new Date(start * 1000).toISOString().slice(5, 13),
  );

const BERLIN = ';TZID=Europe/Berlin:';
const START = `DTSTART${BERLIN}20260309T120000`;
const WEEKS = ['03-09T11', '03-16T11', '03-23T11', '03-30T10', '04-06T10'];

it.each([
  ['a week in summer time', calendar([START, 'RRULE:FREQ=WEEKLY']), WEEKS[3], WEEKS.slice(0, 4)],
  ['the first week', calendar([START, 'RRULE:FREQ=WEEKLY']), WEEKS[0], WEEKS.slice(0, 1)],
  ['a counted one', calendar([START, 'RRULE:FREQ=WEEKLY;COUNT=5']), WEEKS[1], WEEKS.slice(0, 2)],
  [
    'the day of a series by any clock',
    calendar(['DTSTART:20260309T120000', 'RRULE:FREQ=WEEKLY']),
    ...[WEEKS[3], WEEKS.slice(0, 4)],
  ],
  [
    'a whole day',
    calendar(['DTSTART;VALUE=DATE:20260309', 'RRULE:FREQ=WEEKLY;UNTIL=20261231']),
    ...['03-29T22', ['03-08T23', '03-15T23', '03-22T23', '03-29T22']],
  ],
  [
    'a moved week, before another one',
    calendar(
      [START, 'RRULE:FREQ=WEEKLY'],
      [`RECURRENCE-ID${BERLIN}20260316T120000`, `DTSTART${BERLIN}20260317T120000`],
      [`RECURRENCE-ID${BERLIN}20260323T120000`, `DTSTART${BERLIN}20260324T120000`],
    ),
    ...[WEEKS[1], [WEEKS[0], '03-17T11']],
  ],
  [
    'the first week, which was moved',
    calendar(
      [START, 'RRULE:FREQ=WEEKLY'],
      [`RECURRENCE-ID${BERLIN}20260309T120000`, `DTSTART${BERLIN}20260310T120000`],
    ),
    ...[WEEKS[0], ['03-10T11']],
  ],
  [
    'a date that is named after the rule has ended',
    calendar([START, 'RRULE:FREQ=WEEKLY;COUNT=2', `RDATE${BERLIN}20260401T120000,20260408T120000`]),
    ...['04-01T10', [...WEEKS.slice(0, 2), '04-01T10']],
  ],
  [
    'a day that is named alone, which begins the evening before here',
    calendar([
      ...['DTSTART;TZID=Asia/Tokyo:20260302T010000', 'RRULE:FREQ=YEARLY'],
      'RDATE;VALUE=DATE:20260401,20260501',
    ]),
    ...['03-31T16', ['03-01T16', '03-31T16']],
  ],
])('ends a series with %s', (_, series, last, expected) => {
  const ended = endSeries(series, at(`2026-${last}:00Z`));
  expect(starts(ended).sort()).toEqual(expected);
});

it('leaves an event that takes place once where only the first date stays', () => {
  const series = calendar([START, 'RRULE:FREQ=WEEKLY', `EXDATE${BERLIN}20260316T120000`]);
  expect(endSeries(series, at('2026-03-09T11:00Z'))).not.toMatch(/RRULE|EXDATE/);
});

it.each([
  ['the first', START, WEEKS[0], false],
  ['the second', START, WEEKS[1], true],
  ['one of a birthday long ago', `DTSTART${BERLIN}19500309T120000`, WEEKS[0], true],
])('knows whether dates lie before %s', (_, start, date, expected) => {
  const series = calendar([start, 'RRULE:FREQ=YEARLY', `RDATE${BERLIN}20260316T120000`]);
  expect(hasEarlierDates(series, at(`2026-${date}:00Z`))).toBe(expected);
});

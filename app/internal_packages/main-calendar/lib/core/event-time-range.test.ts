/*
 * Checks the text that formatEventTimeRange gives for hours of one January day, in English, in
 * German and Arabic, and on a 24-hour clock. Language and clock are shared by the whole module: a
 * test changes them before it formats, and both go back to their first values after each test.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { dateLanguage } from '../../../../src/dates/date-language';
import { dayjs } from '../../../../src/dates/date-library';
import { formatEventTimeRange } from './event-time-range';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/dates/date-library')),
  DateUtils: await import('../../../../src/date-utils'),
}));

const ENGLISH = dayjs.locale();
let uses24HourClock = false;
vi.stubGlobal('AppEnv', { config: { get: () => uses24HourClock } });
afterEach(() => {
  dayjs.locale(ENGLISH);
  uses24HourClock = false;
});

const written = (from: number, to: number) => {
  // The hour goes in as minutes, which may run past the day: 25 is 1 o'clock on the next one. Date
  // drops the fraction of a minute, so 9.98 becomes 598 minutes, or 9:58, two minutes short of the
  // hour that a range needs.
  const at = (hour: number) => new Date(2024, 0, 1, 0, hour * 60).getTime() / 1000;
  return formatEventTimeRange(at(from), at(to), false);
};

it.each([
  [9, 9.98, null],
  [9, 10, '9 – 10AM'],
  [9, 10.5, '9 – 10:30AM'],
  [23, 25, '11PM – 1AM'],
  [12, 13.25, '12 – 1:15PM'],
])('from %d to %d reads %j', (from, to, expected) => {
  expect(written(from, to)).toBe(expected);
});

it.each([
  ['de', '9:00 – 13:30'],
  ['ar', '9:00 ص – 1:30 م'],
])('writes both times in full in %s', (language, expected) => {
  dayjs.locale(dateLanguage(language));
  expect(written(9, 13.5)).toBe(expected);
});

it('counts to 24 where the person wants that', () => {
  uses24HourClock = true;
  expect(written(9, 13.5)).toBe('09:00 – 13:30');
});

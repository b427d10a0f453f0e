/*
 * Checks the two calculations behind the month grid without drawing anything: which days
 * daysOfMonth lays out, and which events chipsOf shows in a cell. Both modules are imported after
 * the mocks, which put single source modules in place of the full packages.
 */
import type { EventOccurrence } from 'quenby-exports';
import { afterEach, expect, it, vi } from 'vitest';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/calendar/calendar-view')),
  ...(await import('../../../../src/calendar/occurrences')),
  ...(await import('../../../../src/dates/date-library')),
  ...(await import('../../../../src/dom-utils')),
  DateUtils: await import('../../../../src/date-utils'),
}));
vi.mock('quenby-component-kit', () => ({}));
/**
 * The same module that the mock above spreads, so a spy on this dayjs also reaches the code under
 * test.
 */
const { dayjs } = await import('../../../../src/dates/date-library');
const { daysOfMonth } = await import('./month-view');
const { chipsOf } = await import('./month-view-day-cell');

afterEach(() => vi.restoreAllMocks());

it.each([
  // Sunday begins the week, or Monday.
  [0, 2026, 1, 4, 'Feb 1'],
  [1, 2026, 1, 5, 'Jan 26'],
  [0, 2026, 7, 6, 'Jul 26'],
])('weeks from day %d on: month %d-%d has %d of them', (firstDay, year, month, weeks, first) => {
  // The first day of the week is all that the layout asks of the language.
  vi.spyOn(dayjs, 'localeData').mockReturnValue({ firstDayOfWeek: () => firstDay } as never);
  // Months count from 0. February 2026 has 28 days and begins on a Sunday, so it fills four weeks
  // from Sunday on but touches five from Monday on.
  const days = daysOfMonth(new Date(year, month, 15, 12));
  expect(days).toHaveLength(weeks * 7);
  expect(dayjs(days[0]).format('MMM D')).toBe(first);
});

const event = (title: string, start: number, more = {}) =>
  ({ id: `${title}-e0`, title, start, isAllDay: false, ...more }) as EventOccurrence;

it('shows whole days first, and counts what has no place', () => {
  // Starts fall from 9 for "six" to 5 for "two", so the list comes in the reverse of the expected
  // order.
  const day = ['six', 'five', 'four', 'three', 'two'].map((title, index) =>
    event(title, 9 - index),
  );
  const trip = event('trip', 20, { isAllDay: true });
  const titles = (lines: number, events = [...day, trip], focused?: string) => {
    const { shown, hiddenCount } = chipsOf(events, lines, focused);
    return [...shown.map(({ title }) => title), hiddenCount];
  };
  // Nine lines would hold all six, but no more than five are shown.
  expect(titles(9)).toEqual(['trip', 'two', 'three', 'four', 'five', 1]);
  expect(titles(9, day)).toEqual(['two', 'three', 'four', 'five', 'six', 0]);
  // One of the three lines goes to the count, which leaves two for events.
  expect(titles(3)).toEqual(['trip', 'two', 4]);
  // Somebody has asked for this one.
  expect(titles(3, [...day, trip], 'six 9')).toEqual(['trip', 'six', 4]);
});

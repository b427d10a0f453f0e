/*
 * Pins the clock to the afternoon of 31 March 2024 and checks the dates, the day counts and the
 * names of months that follow from it. That day is awkward on purpose: February has no 31st.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getTimespanOptions, timespanOf } from './timespans';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/dates/date-library')),
  localized: (text: string) => text,
}));

// Months count from 0 here, so 2 is March.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2024, 2, 31, 15, 30) }));
afterEach(() => void vi.useRealTimers());

const now = '31 15:30';
// Both ends count: 25 to 31 March makes 7 days.
it.each([
  ['0', '2024-03-31 00:01', `2024-03-${now}`, 1],
  ['7', '2024-03-25 00:01', `2024-03-${now}`, 7],
  ['28', '2024-03-04 00:01', `2024-03-${now}`, 28],
  ['month-0', '2024-03-01 00:01', `2024-03-${now}`, 31],
  ['month-1', '2024-02-01 00:01', '2024-02-29 23:59', 29],
  ['month-2', '2024-01-01 00:01', '2024-01-31 23:59', 31],
])('takes "%s" from %s to %s', (id, start, end, days) => {
  const { startDate, endDate, days: counted } = timespanOf(id);
  expect([startDate, endDate].map(localTime)).toEqual([start, end]);
  expect(counted).toBe(days);
});

// A plain date would turn 31 February into 2 March and name March twice.
it('names the last three months, also on a day that the shorter ones lack', () => {
  const names = getTimespanOptions().map(({ name }) => name);
  expect(names.slice(-3)).toEqual(['March 2024', 'February 2024', 'January 2024']);
});

/**
 * Built from local parts, since an ISO string would be in UTC.
 */
function localTime(date: Date): string {
  const two = (number: number) => String(number).padStart(2, '0');
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-');
  return `${day} ${two(date.getHours())}:${two(date.getMinutes())}`;
}

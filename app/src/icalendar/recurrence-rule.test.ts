import ICAL from 'ical.js';
import { expect, it } from 'vitest';
import { asDate, clockTime } from './clock';
import { recurrenceDates } from './recurrence-rule';

const first = clockTime(2024, 1, 31, 9, 30);

function datesOf(rule: string, from = first, to = clockTime(2100, 1, 1)) {
  return recurrenceDates(ICAL.Recur.fromString(rule), first, { from, to });
}

it.each([
  ['FREQ=DAILY;INTERVAL=10', '2024-01-31 2024-02-10 2024-02-20'],
  ['FREQ=WEEKLY;BYDAY=MO,FR', '2024-02-02 2024-02-05 2024-02-09'],
  ['FREQ=WEEKLY;INTERVAL=2;WKST=SU;BYDAY=SU', '2024-02-11 2024-02-25 2024-03-10'],
  ['FREQ=MONTHLY', '2024-01-31 2024-03-31 2024-05-31'], // months without a 31st have none
  ['FREQ=MONTHLY;BYMONTHDAY=-1', '2024-01-31 2024-02-29 2024-03-31'],
  ['FREQ=MONTHLY;BYDAY=-1FR', '2024-02-23 2024-03-29 2024-04-26'],
  ['FREQ=MONTHLY;BYDAY=MO,TU,WE,TH,FR;BYSETPOS=-1', '2024-01-31 2024-02-29 2024-03-29'],
  ['FREQ=YEARLY;BYMONTH=2;BYMONTHDAY=29', '2024-02-29 2028-02-29 2032-02-29'],
  ['FREQ=YEARLY;BYWEEKNO=53;BYDAY=FR', '2027-01-01 2032-12-31 2038-01-01'],
  ['FREQ=HOURLY;INTERVAL=24;BYDAY=SA', '2024-02-03 2024-02-10 2024-02-17'],
])('%s: %s', (rule, expected) => {
  const dates = datesOf(rule);
  const days = [1, 2, 3].map(() => asDate(dates.next().value!).toISOString().slice(0, 10));
  expect(days.join(' ')).toBe(expected);
});

it('keeps to the rhythm when it begins later', () => {
  const threeWeeks = 3 * 7 * 86_400;
  const from = clockTime(2034, 3, 1);
  const [date] = datesOf('FREQ=WEEKLY;INTERVAL=3', from);
  expect((date! - first) % threeWeeks).toBe(0);
  expect(date! - from).toBeLessThan(threeWeeks);
});

it.each([
  'FREQ=DAILY;BYMONTH=2;BYMONTHDAY=30',
  'FREQ=DAILY;INTERVAL=7;BYDAY=TU',
  'FREQ=SECONDLY;BYMONTH=2;BYMONTHDAY=30',
  'FREQ=SECONDLY;INTERVAL=60;BYSECOND=58',
  'FREQ=SECONDLY;BYSETPOS=2',
])('%s never comes, and ends', rule => {
  expect([...datesOf(rule)]).toEqual([]);
});

import { afterEach, expect, it, vi } from 'vitest';
import { dateBucketLabel } from './date-groups';

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/intl')),
  DateUtils: await import('../../../src/date-utils'),
}));

const tuesday = new Date(2024, 5, 4, 15, 30);
const monday = new Date(2024, 5, 3, 9);

it.each<[Date | number, string, Date?]>([
  [new Date(2024, 5, 5), 'Today'],
  [new Date(2024, 5, 4), 'Today'],
  [new Date(2024, 5, 3, 23, 59), 'Yesterday'],
  [new Date(2024, 5, 2), 'Yesterday', monday],
  [new Date(2024, 5, 3), 'This week', new Date(2024, 5, 6)],
  [new Date(2024, 4, 28), 'Last week'], // also when it lies in the month before
  [new Date(2024, 5, 2), 'This month', new Date(2024, 5, 20)],
  [new Date(2024, 4, 5), 'Last month'],
  [new Date(2023, 11, 31), 'Last month', new Date(2024, 0, 20)],
  [new Date(2024, 2, 9), 'March'],
  [new Date(2023, 2, 9), 'March 2023'],
  [1_700_000_000, 'November 2023'],
  [1_700_000_000_000, 'November 2023'],
  [0, 'Older'],
  [undefined as unknown as Date, 'Older'],
])('files %s under %s', (time, label, now = tuesday) => {
  expect(dateBucketLabel(time, now)).toBe(label);
});

const zone = process.env.TZ;
afterEach(() => {
  if (zone === undefined) delete process.env.TZ;
  else process.env.TZ = zone;
});

it.each([
  ['2027-03-27T23:30', '2027-03-29T09:00', 'Last week'],
  ['2027-10-31T00:30', '2027-11-01T09:00', 'Yesterday'],
])('files %s under the right day on %s, after the clocks have changed', (time, now, label) => {
  process.env.TZ = 'Europe/Berlin';
  expect(dateBucketLabel(new Date(time), new Date(now))).toBe(label);
});

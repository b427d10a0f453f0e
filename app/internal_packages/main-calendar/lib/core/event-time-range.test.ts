import { expect, it } from 'vitest';
import { formatEventTimeRange } from './event-time-range';

it.each([
  [9, 9.98, null],
  [9, 10, '9 – 10AM'],
  [9, 10.5, '9 – 10:30AM'],
  [23, 25, '11PM – 1AM'],
  [12, 13.25, '12 – 1:15PM'],
])('from %d to %d reads %j', (from, to, expected) => {
  const at = (hour: number) => new Date(2024, 0, 1, 0, hour * 60).getTime() / 1000;
  expect(formatEventTimeRange(at(from), at(to), false)).toBe(expected);
});

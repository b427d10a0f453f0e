import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { distanceInWords, relativeTimeString } from './time-distance';

const NOW = new Date(2027, 0, 6, 9).getTime();
const HOUR = 3_600_000;

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

it.each([
  [5000, '1 minute', 'in 1 minute'],
  [0.75 * HOUR, '45 minutes', 'in 45 minutes'],
  [HOUR - 1000, '1 hour', 'in 1 hour'],
  [71.99 * HOUR, '3 days', 'in 3 days'],
  [31 * 24 * HOUR, '1 month', 'in 1 month'],
  [-2 * HOUR, '2 hours', '2 hours ago'],
])('says how far %s ms are', (distance, words, withDirection) => {
  const date = new Date(NOW + distance);
  expect([distanceInWords(date), relativeTimeString(date)]).toEqual([words, withDirection]);
});

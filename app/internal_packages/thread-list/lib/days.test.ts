import { afterEach, expect, it, vi } from 'vitest';
import { days } from './days';

vi.mock('quenby-observables', () => import('../../../src/dates/minutes'));
afterEach(() => void vi.useRealTimers());

it('tells of each new day once, soon after it has begun', () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 30, 23, 50) });
  const told: string[] = [];
  const subscription = days().subscribe(day => told.push(day));
  vi.advanceTimersByTime(9 * 60_000);
  expect(told).toEqual(['Wed Dec 30 2026']);
  vi.advanceTimersByTime(2 * 60_000);
  expect(told).toEqual(['Wed Dec 30 2026', 'Thu Dec 31 2026']);
  subscription.unsubscribe();
  expect(vi.getTimerCount()).toBe(0);
});

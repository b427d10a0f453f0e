/*
 * Drives the scheduler by calls alone, without timers: `nextDelay` computes a pause from the
 * number of tries and stores it, and the getters read that state back.
 */
import { describe, expect, it } from 'vitest';
import { BackoffScheduler, ExponentialBackoffScheduler } from './backoff-scheduler';

describe('ExponentialBackoffScheduler', () => {
  it('doubles each pause up to the limit, and begins anew after a reset', () => {
    const scheduler = new ExponentialBackoffScheduler({
      baseDelay: 100,
      maxDelay: 1000,
      jitter: false,
    });
    expect(scheduler.currentDelay()).toBe(0);
    const delays = Array.from({ length: 6 }, () => scheduler.nextDelay());
    // The fifth bound is 100 * 2 ** 4 = 1600, which the limit cuts to 1000.
    expect(delays).toEqual([100, 200, 400, 800, 1000, 1000]);
    expect([scheduler.currentDelay(), scheduler.numTries()]).toEqual([1000, 6]);

    scheduler.reset();
    expect([scheduler.currentDelay(), scheduler.numTries()]).toEqual([0, 0]);
    expect(scheduler.nextDelay()).toBe(100);
  });

  it('takes its defaults for settings of 0, and waits at random below the bound', () => {
    const scheduler = new ExponentialBackoffScheduler({ baseDelay: 0, maxDelay: 0 });
    const delays = Array.from({ length: 20 }, () => scheduler.nextDelay());
    expect(delays[0]).toBeLessThan(2000);
    // The random factor comes before the limit, so late pauses land exactly on it: the twentieth
    // bound is 2000 * 2 ** 19, over 3000 times the limit.
    expect(Math.max(...delays)).toBe(300_000);
  });
});

it('refuses a scheduler without a rule', () => {
  expect(() => new BackoffScheduler({} as never)).toThrow(
    'BackoffScheduler: Must pass `getNextBackoffDelay` function',
  );
});

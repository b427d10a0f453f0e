/*
 * Tests the throttle with times passed in by hand, so that ten minutes go by at once. The attempts
 * live in the module and outlast a test, hence a different address in the second one.
 */
import { expect, it } from 'vitest';
import {
  WINDOW_MS,
  forgetLastSignInAttempt,
  forgetSignInAttempts,
  signInAttemptAllowed,
} from './sign-in-throttle';

it('lets nobody try more than three passwords in ten minutes', () => {
  const start = 1_000_000;
  const attempts = ['ann@example.org', ' ANN@example.org ', 'Ann@Example.org', 'ann@example.org'];
  expect(attempts.map((address, index) => signInAttemptAllowed(address, start + index))).toEqual([
    ...[true, true, true],
    false,
  ]);
  expect(signInAttemptAllowed('ben@example.org', start)).toBe(true);
  // The one that was refused does not count.
  expect(signInAttemptAllowed('ann@example.org', start + WINDOW_MS)).toBe(true);
  // The attempt at start has just aged out, but those at start + 1 and start + 2 still count, so
  // the one above was the third.
  expect(signInAttemptAllowed('ann@example.org', start + WINDOW_MS)).toBe(false);
  forgetSignInAttempts('ANN@example.org');
  expect(signInAttemptAllowed('ann@example.org', start + WINDOW_MS)).toBe(true);
});

it('lets everybody look for the right server as long as they need', () => {
  // Five tries exceed the limit of three and pass only because each is taken back, under another
  // spelling of the address.
  for (let tries = 0; tries < 5; tries++) {
    expect(signInAttemptAllowed('eve@example.org')).toBe(true);
    forgetLastSignInAttempt('Eve@example.org');
  }
});

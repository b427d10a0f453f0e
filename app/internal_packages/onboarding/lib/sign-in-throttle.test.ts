import { expect, it } from 'vitest';
import { WINDOW_MS, forgetSignInAttempts, signInAttemptAllowed } from './sign-in-throttle';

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
  expect(signInAttemptAllowed('ann@example.org', start + WINDOW_MS)).toBe(false);
  forgetSignInAttempts('ANN@example.org');
  expect(signInAttemptAllowed('ann@example.org', start + WINDOW_MS)).toBe(true);
});

/*
 * Drives UnseenProgram with fake timers and counts the calls of quit. The program reads the flags
 * below through closures, so a test can set them at any time before a timer fires. Both waits are
 * checked just before and just after they end.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { UnseenProgram } from './unseen-program';

let isSeen: boolean;
let hasMainWindow: boolean;
let isInReach: boolean;
const quit = vi.fn();
let program: UnseenProgram;

beforeEach(() => {
  vi.useFakeTimers();
  quit.mockReset();
  // The other two flags keep their values from the test before, so a test has to set those it
  // reads.
  isInReach = false;
  program = new UnseenProgram({
    isSeen: () => isSeen,
    isInReach: () => isInReach,
    hasMainWindow: () => hasMainWindow,
    askAboutMail() {},
    quit,
  });
});
afterEach(() => vi.useRealTimers());

it.each([
  // seen, main window, ends
  [false, false, 1],
  [false, true, 0],
  [true, false, 0],
])('with a window in sight: %s, a main window: %s, ends %i times', (seen, main, times) => {
  [isSeen, hasMainWindow] = [seen, main];
  program.checkLater();
  vi.advanceTimersByTime(20_000);
  program.checkLater(); // another window has closed: the time begins anew
  // 44 s after the first call but 24 s after the second: a first timer left running would have
  // fired at 25 s.
  vi.advanceTimersByTime(24_000);
  expect(quit).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(quit).toHaveBeenCalledTimes(times);
});

it('ends as soon as all mail has left, unless somebody returns', () => {
  [isSeen, hasMainWindow] = [false, true];
  program.windowGone();
  program.shown();
  program.mailHasLeft();
  vi.advanceTimersByTime(90_000);
  expect(quit).not.toHaveBeenCalled();
  program.windowGone();
  program.mailHasLeft();
  vi.advanceTimersByTime(90_000);
  expect(quit).toHaveBeenCalledTimes(1);
});

it('waits for mail that is leaving, and not for ever for what cannot leave', () => {
  isSeen = false;
  program.windowGone();
  // Sixty seconds stay below the limit of 90, so every call comes in time to start the wait anew.
  for (let minute = 0; minute < 10; minute++) {
    vi.advanceTimersByTime(60_000);
    program.mailIsLeaving();
  }
  vi.advanceTimersByTime(89_000);
  expect(quit).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(quit).toHaveBeenCalledTimes(1);
});

it('goes on when the person can bring it back', () => {
  [isSeen, isInReach] = [false, true];
  program.windowGone();
  vi.advanceTimersByTime(90_000);
  expect(quit).not.toHaveBeenCalled();
});

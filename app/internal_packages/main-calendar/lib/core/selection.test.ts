/*
 * Runs the three pure list functions of the selection on small hand-made events. The real
 * occurrence helpers take the place of the package, so keys and ids are read by the code that the
 * program uses, and the functions are imported once that replacement is set up.
 */
import type { EventOccurrence } from 'quenby-exports';
import { expect, it, vi } from 'vitest';

vi.mock('quenby-exports', async () => import('../../../../src/calendar/occurrences'));
const { followed, replaced, toggled } = await import('./selection');

const event = (id: string, start: number, more = {}) =>
  ({ id, start, end: start + 1, isRecurring: false, ...more }) as EventOccurrence;
/**
 * The event at 300 lies beyond this end, which is why it survives without being among those shown.
 */
const window = { startUnix: 0, endUnix: 100 };
const series = { isRecurring: true };

it('keeps to its events when they move, and lets go of those that have gone', () => {
  const selection = [event('a-e0', 1), event('b-e0', 2, series), event('c-e4', 300)];
  const moved = event('a-e0', 9);
  // Same start under another number: its key still matches, though its id does not.
  const renumbered = event('b-e7', 2, series);
  expect(followed(selection, [renumbered, moved], window)).toEqual([
    ...[moved, renumbered],
    // Nobody has asked what takes place there.
    selection[2],
  ]);
  // The series has other times now: there is no such date to be changed.
  expect(followed([renumbered], [event('b-e7', 3, series)], window)).toEqual([]);
  // Identity counts here, not equal contents: React skips a state that is the same object.
  expect(followed(selection, selection, window)).toBe(selection);
});

it('puts a changed date in the place of the former one', () => {
  const [first, second] = [event('a-e0', 1, series), event('b-e0', 2)];
  const later = event('a-e0', 5, series);
  expect(replaced([first, second], 0, first, later)).toEqual([later, second]);
  // The former event is no longer in the list, so only the index tells where the later one
  // belongs.
  expect(replaced([second], 0, first, later)).toEqual([later, second]);
});

it('adds an event, and takes it out again under another number', () => {
  const chosen = toggled([event('a-e0', 1)], event('b-e3', 2));
  expect(chosen).toHaveLength(2);
  expect(toggled(chosen, event('b-e5', 2))).toEqual([event('a-e0', 1)]);
});

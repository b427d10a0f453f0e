/*
 * Checks placeIn with lists written as strings, one letter for each template.
 */
import { expect, it, vi } from 'vitest';
import { placeIn } from './selected-template';

vi.mock('./template-store', () => ({}));

// Columns are name, index, isLeaving, the list afterwards and the expected place. The letters of
// "xab" put "b" at 2.
it.each([
  ['b', 1, false, 'xab', ['b', 2]],
  ['b', 1, true, 'ab', ['b', 1]],
  // Renamed.
  ['b', 1, false, 'axc', ['x', 1]],
  // Deleted.
  ['b', 1, true, 'ac', ['a', 0]],
  ['a', 0, true, 'bc', ['b', 0]],
  ['a', 0, true, '', null],
])('keeps the place of %s at %i (leaving: %s) in "%s"', (name, index, isLeaving, now, place) => {
  const next = placeIn(
    [...now].map(each => ({ name: each })),
    { name, index, isLeaving },
  );
  expect(next && [next.name, next.index]).toEqual(place);
});

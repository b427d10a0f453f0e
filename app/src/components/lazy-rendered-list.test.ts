import { expect, it } from 'vitest';
import { windowAt } from './lazy-rendered-list';

it.each([
  ['at the top', 1000, 0, { start: 0, end: 20 }],
  ['further down', 1000, 3000, { start: 90, end: 110 }],
  ['at the end', 1000, 29_850, { start: 985, end: 1000 }],
  ['of a single row', 1, 0, { start: 0, end: 2 }],
])('draws the rows near the view %s', (_name, count, scrollTop, expected) => {
  expect(windowAt(scrollTop, { items: Array.from({ length: count }) })).toEqual(expected);
});

import { expect, it } from 'vitest';
import { mergeById } from './merge-by-id';

/** Such as "a b2": a record as it was, and another that was changed to "2". */
const list = (text: string) =>
  text
    .split(' ')
    .filter(Boolean)
    .map(([id, value = '']) => ({ id: id!, value }));

it.each([
  // agreed, here, there, merged
  ['a b', 'a b c', 'a d b', 'a d b c'],
  ['a b', 'a', 'a b', 'a'],
  ['a b', 'a b', 'b', 'b'],
  ['a b', 'a1 b', 'a b2', 'a1 b2'],
  ['a', 'a1', 'a2', 'a1'],
  // What was just written goes before a deletion.
  ['a b', 'a1', 'b2', 'a1 b2'],
  ['a b c', 'c a b', 'a b c d', 'c d a b'],
  ['a b c', 'a b c d', 'c a b', 'c d a b'],
  ['', 'a b', 'c b2', 'a c b'],
])('with %j agreed on, %j here and %j there give %j', (agreed, here, there, merged) => {
  expect(mergeById(list(agreed), list(here), list(there))).toEqual(list(merged));
});

it('merges maps by their keys', () => {
  const agreed = { 'ann@x.org': 'one', 'ben@x.org': 'one' };
  const here = { ...agreed, 'ann@x.org': null };
  const there = { ...agreed, 'cara@x.org': 'two' };
  const merged = { 'ann@x.org': null, 'ben@x.org': 'one', 'cara@x.org': 'two' };
  expect(mergeById<Record<string, string | null>>(agreed, here, there)).toEqual(merged);
});

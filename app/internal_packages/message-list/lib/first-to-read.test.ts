import type { Message } from 'quenby-exports';
import { expect, it } from 'vitest';
import { firstToRead } from './first-to-read';

/** Small letters have been read, "D" is a draft. */
it.each([
  ['abc', 'abc', 'c'],
  ['abCD', 'abCD', 'C'],
  ['aBCD', 'aBCD', 'B'],
  ['abD', 'abD', 'b'],
  ['Abc', 'Abc', undefined],
  ['abcD', 'cD', undefined],
  ['', '', undefined],
])('goes on in %s, of which %s are open, at %s', (conversation, open, first) => {
  const messages = [...conversation].map(id => ({
    id,
    draft: id === 'D',
    unread: id !== id.toLowerCase() && id !== 'D',
  }));
  const expanded = Object.fromEntries([...open].map(id => [id, 'default' as const]));
  expect(firstToRead(messages as unknown as Message[], expanded)?.id).toBe(first);
});

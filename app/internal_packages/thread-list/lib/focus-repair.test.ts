import { expect, it, vi } from 'vitest';
import { MutableQueryResultSet } from '../../../src/flux/models/mutable-query-result-set';
import { QueryRange } from '../../../src/flux/models/query-range';
import type { QueryResultSet } from '../../../src/flux/models/query-result-set';
import { Thread } from '../../../src/flux/models/thread';
import { hasLeft, replacementFor } from './focus-repair';
import type { ThreadListItem } from './thread-list-item';

vi.mock('quenby-exports', () => ({}));

/**
 * Letters are conversations, capital ones are unread; a digit is a message of the one before it. The person has
 * marked M as unread.
 */
function rows(text: string, offset = 0): QueryResultSet<ThreadListItem> {
  const set = new MutableQueryResultSet<ThreadListItem>();
  const items = [...text].map((id, i) => {
    const item = new Thread({ id: id.toLowerCase(), unread: id !== id.toLowerCase() });
    return Object.assign(item, /\d/.test(id) && { __subRowOf: text[i - 1]!.toLowerCase() });
  });
  set.addModelsInRange(
    items as unknown as ThreadListItem[],
    new QueryRange({ offset, limit: text.length }),
  );
  return set;
}

it.each([
  ['archived', 'abcde', rows('abde'), 'd'],
  ['archived below unread mail', 'abcde', rows('aBde'), 'b'],
  ['archived as the last one', 'abc', rows('ab'), 'b'],
  ['archived as the first one', 'cde', rows('de'), 'd'],
  ['archived with its messages', 'abc1de', rows('abde'), 'd'],
  ['archived as the only one', 'c', rows(''), undefined],
  ['archived below mail that was marked as unread', 'amcde', rows('aMde'), 'd'],
  ['archived above such mail', 'abcmde', rows('abMde'), 'd'],
  ['archived as the last one but for such mail', 'mc', rows('M'), undefined],
])('finds the next conversation for one that is %s', (_name, before, next, id) => {
  const previous = rows(before);
  expect(hasLeft(new Thread({ id: 'c' }), previous, next)).toBe(true);
  expect(replacementFor(previous.offsetOfId('c'), next, ({ id }) => id === 'm')?.id).toBe(id);
});

it.each([
  ['is still there', 'abcde', rows('bcdea')],
  ['is out of reach after scrolling down', 'abcde', rows('defgh', 3)],
  ['has never been in the list', 'abde', rows('abd')],
])('keeps a conversation that %s', (_name, before, next) => {
  expect(hasLeft(new Thread({ id: 'c' }), rows(before), next)).toBe(false);
});

import { expect, it, vi } from 'vitest';
import { Message } from '../../../src/flux/models/message';
import { MutableQueryResultSet } from '../../../src/flux/models/mutable-query-result-set';
import { QueryRange } from '../../../src/flux/models/query-range';
import { withWaiting } from './listed-draft';

vi.mock('quenby-exports', () => ({ MutableQueryResultSet, QueryRange }));

const draft = (id: string, headerMessageId: string, subject: string) =>
  new Message({ id, headerMessageId, subject, accountId: 'a', draft: true });

it('shows the last text of each draft once, and those first that the database never had', () => {
  const stored = new MutableQueryResultSet<Message>();
  const drafts = [draft('1', 'lunch', 'Lunch'), draft('2', 'tea', 'Tea')];
  stored.addModelsInRange(drafts, new QueryRange({ offset: 0, limit: 2 }));
  const waiting = [draft('waiting tea', 'tea', 'Green tea'), draft('waiting new', 'new', 'New')];
  const listed = withWaiting(stored, waiting);
  expect(listed.models().map(({ id, subject }) => `${id} ${subject}`)).toEqual([
    'waiting new New',
    '1 Lunch',
    '2 Green tea',
  ]);
  expect(listed.offsetOfId('2')).toBe(2);
});

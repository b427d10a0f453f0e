import { expect, it } from 'vitest';
import { lateTextId } from './late-text-id';
import { isOwnMessageId, isSignedByAnother, newMessageId } from './own-message-id';

it('tells the writer’s own devices, and nobody else, whose draft it is', () => {
  const draft = newMessageId('ann');
  expect(draft).toMatch(/^[\dA-F]{8}-[\dA-F]{4}-8[\dA-F]{3}-[89AB][\dA-F]{3}-[\dA-F]{12}@/);
  expect(isOwnMessageId(draft)).toBe(true);
  const seenBy = (id: string, writer: string) => isSignedByAnother(id, writer);
  expect([seenBy(draft, 'ann'), seenBy(draft, 'ben')]).toEqual([false, true]);
  // What came too late to leave with a message is a draft of the same person.
  expect(seenBy(lateTextId(draft, 'And cake?'), 'ann')).toBe(false);
});

it.each([
  ['somebody who is not signed in', newMessageId()],
  ['another mail program', newMessageId('ben').replace(/@.*/, '@mail.example')],
])('takes a draft from %s for anybody’s', (_writer, draft) => {
  expect(isSignedByAnother(draft, 'ann')).toBe(false);
});

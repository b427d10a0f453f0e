import { beforeAll, expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../../testing/client-hub';
import { Account } from '../../../src/flux/models/account';
import { Contact } from '../../../src/flux/models/contact';
import { Message } from '../../../src/flux/models/message';
import { getTokens } from './participant-tokens';
import { avatarContactForThread } from './thread-avatar';
import type { ThreadListItem } from './thread-list-item';

vi.mock('quenby-exports', async () => ({
  FocusedPerspectiveStore: { current: () => ({ isSent: () => false }) },
  Utils: await import('../../../src/flux/models/utils'),
}));

beforeAll(() => installHubForAccounts([new Account({ id: 'a', emailAddress: 'me@example.com' })]));

const person = (name: string) => new Contact({ name, email: `${name.toLowerCase()}@example.com` });

/** "A" is a read message from A, "A*" an unread one, "me>AB" one to A and B, "A?" a draft. */
const message = (text: string) => {
  const [, from, to = '', mark] = /^(me|\w)(?:>(\w+))?([*?]?)$/.exec(text)!;
  return new Message({
    from: [person(from!)],
    to: [...to].map(person),
    unread: mark === '*',
    draft: mark === '?',
  });
};

const written = (tokens: ReturnType<typeof getTokens>) =>
  tokens
    .map(token =>
      'more' in token ? `+${token.more}` : token.contact.name + (token.unread ? '*' : ''),
    )
    .join(' ');

it.each([
  ['A', 'A'],
  ['A A?', 'A'],
  ['A B*', 'A B*'],
  ['A B* C*', 'A B* +1'],
  ['A B* C* B* D*', 'A B* +2'],
  ['A B C C*', 'A B +1'],
  ['A B C A B* C*', 'A B* +1'],
  ['A me B', 'A B'],
  ['me>A me>B me>A', 'A B'],
  ['me>ABCD', 'A B +2'],
  ['me>A B', 'B'],
  ['A me>A?', 'A'],
])('names the people of %s', (messages, expected) => {
  const thread = { participants: [], __messages: messages.split(' ').map(message) };
  expect(written(getTokens(thread))).toBe(expected);
});

it.each([
  ['A B me', 'B'],
  ['A me>A?', 'A'],
  ['me>B', 'B'],
  ['me', 'me'],
])('shows beside the names of %s the face of %s', (texts, expected) => {
  const messages = texts.split(' ').map(message);
  const participants = messages.flatMap(({ from, to }) => [...from, ...to]);
  const thread = { participants, __messages: messages } as unknown as ThreadListItem;
  expect(avatarContactForThread(thread)?.name).toBe(expected);
});

it('takes the same address under another name for another person', () => {
  const from = (name: string, email: string) =>
    new Message({ from: [new Contact({ name, email })] });
  const messages = [from('Ann', 'a@b.c'), from('Ann', 'A+x@b.c'), from('Shop', 'a@b.c')];
  expect(getTokens({ participants: [], __messages: messages })).toHaveLength(2);
});

it.each([
  [[], 'me'],
  [undefined, 'A'],
])('falls back on the conversation’s own people with the messages %j', (messages, expected) => {
  const participants = [person('me'), person('A')];
  expect(written(getTokens({ participants, __messages: messages }))).toBe(expected);
});

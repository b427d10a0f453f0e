import { expect, it, vi } from 'vitest';
import { Message } from '../../../src/flux/models/message';
import { SendAndArchiveExtension } from './send-and-archive-extension';

vi.mock('quenby-exports', () => import('../../../src/extensions/composer-extension'));

it.each([
  ['an answer', { threadId: 't', replyToHeaderMessageId: 'm@x' }, true],
  ['a forward', { threadId: 't', forwardedHeaderMessageId: 'm@x' }, true],
  ['a new message that was saved', { threadId: 't' }, false],
  ['an answer whose conversation is gone', { replyToHeaderMessageId: 'm@x' }, false],
])('knows whether there is anything to archive with %s', (_, fields, expected) => {
  const [action] = SendAndArchiveExtension.sendActions();
  expect(action!.isAvailableForDraft({ draft: new Message(fields) })).toBe(expected);
});

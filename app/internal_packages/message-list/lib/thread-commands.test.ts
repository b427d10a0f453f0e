import { beforeEach, expect, it, vi } from 'vitest';
import { threadCommands, type OpenConversation } from './thread-commands';

const { Actions, focused, forwardAsAttachment } = vi.hoisted(() => ({
  Actions: { composeReply: vi.fn(), composeForward: vi.fn() },
  focused: vi.fn(),
  forwardAsAttachment: vi.fn(),
}));
vi.mock('quenby-exports', () => ({
  Actions,
  FocusedContentStore: { focused },
  forwardAsAttachment,
}));
vi.mock('./message-source', () => ({ saveSource: vi.fn() }));

const shown = { thread: { id: 'a' }, lastMessage: { id: 'a1' } } as OpenConversation;
const next = { id: 'b' };

beforeEach(() => vi.clearAllMocks());

it.each([
  ['that is shown', shown.thread, { thread: shown.thread, message: shown.lastMessage }, 1],
  ['in a window that has no list', undefined, { thread: shown.thread }, 1],
  ['that has just been chosen, before it is shown', next, { thread: next }, 0],
])('answers the conversation %s', (_which, chosen, answered, attached) => {
  focused.mockReturnValue(chosen);
  const commands = threadCommands(shown);
  commands['core:reply']();
  expect(Actions.composeReply.mock.lastCall![0]).toMatchObject({ ...answered, type: 'reply' });
  commands['core:forward']();
  expect(Actions.composeForward.mock.lastCall![0]).toMatchObject(answered);
  commands['core:forward-as-attachment']();
  expect(forwardAsAttachment).toHaveBeenCalledTimes(attached);
});

/*
 * Checks which threads and messages assistants may see under various settings, and what an unknown
 * access level permits. One thread and one message serve the tests, while each test sets the
 * configuration that the stubbed AppEnv hands out.
 */
import type { Message, Thread } from 'quenby-exports';
import { beforeEach, expect, it, vi } from 'vitest';
import {
  allowedMessages,
  checkAccessLevel,
  isMessageAllowed,
  isThreadAllowed,
} from './mcp-access-control';
import type { EnabledAccounts } from './mcp-settings';

const category = (id: string) => ({ id });
/** The message lies in one folder, and its conversation has another folder or label as well. */
const categories = ['all', 'diary'].map(category);
const thread = { id: 't', accountId: 'a', categories } as unknown as Thread;
const message = { accountId: 'a', threadId: 't', folder: category('all') } as Message;

// The lookup ignores what it is asked for and always yields the one thread.
vi.mock('quenby-exports', () => ({
  Thread: class {},
  DatabaseStore: { findAll: () => ({ background: async () => [thread] }) },
}));

let settings: { accessLevel?: string; enabledAccounts?: EnabledAccounts };
// Reads the variable at each call, so a test can change the settings halfway.
beforeEach(() => vi.stubGlobal('AppEnv', { config: { get: () => settings } }));

it.each([
  [undefined, true, true],
  [{}, true, true],
  [{ b: { enabled: true } }, false, false],
  [{ a: { enabled: false } }, false, false],
  [{ a: { enabled: true } }, true, true],
  [{ a: { enabled: true, excludedFolderIds: ['all'] } }, false, false],
  // The message itself does not know of that.
  [{ a: { enabled: true, excludedFolderIds: ['diary'] } }, false, true],
])('with %j lets assistants see the thread: %s, the message by itself: %s', async (...row) => {
  const [enabledAccounts, seesThread, seesMessage] = row;
  settings = { enabledAccounts: enabledAccounts as EnabledAccounts };
  expect(isThreadAllowed(thread)).toBe(seesThread);
  expect(isMessageAllowed(message)).toBe(seesMessage);
  // Follows the thread and not the message: with 'diary' excluded the message passes by itself,
  // but is dropped because its thread has that label.
  expect(await allowedMessages([message])).toHaveLength(seesThread ? 1 : 0);
});

it('keeps conversations closed that lie in no folder just now, where any is closed', () => {
  // Without categories nothing tells whether the thread belongs to an excluded folder, so a single
  // exclusion in the account is enough to close it.
  const lost = { ...thread, categories: [] } as unknown as Thread;
  settings = { enabledAccounts: { a: { enabled: true, excludedFolderIds: ['diary'] } } };
  expect(isThreadAllowed(lost)).toBe(false);
  settings = { enabledAccounts: { a: { enabled: true } } };
  expect(isThreadAllowed(lost)).toBe(true);
});

it('takes a level that it does not know for reading only', () => {
  // Plain objects inherit a property of this name, so a lookup that did not ask for own keys would
  // find a function instead of a list.
  settings = { accessLevel: 'constructor' };
  expect(checkAccessLevel('read')).toBeNull();
  expect(checkAccessLevel('send')).toBe(
    "Access denied: 'send' operations require access level 'read-write-send', but current level is 'constructor'.",
  );
});

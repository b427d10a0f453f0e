/*
 * Runs queue against changing settings and checks that a refused change throws and leaves
 * queueTasks uncalled, while an allowed one calls it once.
 */
import { Actions, type Task } from 'quenby-exports';
import { expect, it, vi } from 'vitest';
import { queue } from './queue';

// Vitest hoists this above the imports, so queue is loaded with it. Only the account 'stuck'
// reports a sync error.
vi.mock('quenby-exports', () => ({
  AccountStore: { accountForId: (id: string) => ({ hasSyncStateError: () => id === 'stuck' }) },
  Actions: { queueTasks: vi.fn() },
  unableToSync: (id: string) => new Error(`${id} cannot sync`),
}));

const open = { enabled: true, accessLevel: 'read-write' };

// The last column is a part of the expected message, or null where the change goes through.
it.each([
  ['while the assistant may change mail', open, 'a', null],
  ['for an account that cannot sync', open, 'stuck', 'stuck cannot sync'],
  ['when the server was turned off during the call', { ...open, enabled: false }, 'a', 'off'],
  ['when the right was taken back', { ...open, accessLevel: 'read-only' }, 'a', 'access level'],
  ['when the account was closed', { ...open, enabledAccounts: { b: {} } }, 'a', 'not enabled'],
])('queues or refuses changes %s', (_case, settings, accountId, refusal) => {
  vi.stubGlobal('AppEnv', { config: { get: () => settings } });
  // The mock is shared by the cases, so calls from the case before would be counted.
  vi.mocked(Actions.queueTasks).mockClear();
  const change = () => queue([{ accountId } as Task], 'write');
  if (refusal) expect(change).toThrow(refusal);
  else change();
  expect(Actions.queueTasks).toHaveBeenCalledTimes(refusal ? 0 : 1);
});

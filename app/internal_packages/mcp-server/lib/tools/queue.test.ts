import { Actions, type Task } from 'quenby-exports';
import { expect, it, vi } from 'vitest';
import { queue } from './queue';

vi.mock('quenby-exports', () => ({
  AccountStore: { accountForId: (id: string) => ({ hasSyncStateError: () => id === 'stuck' }) },
  Actions: { queueTasks: vi.fn() },
  unableToSync: (id: string) => new Error(`${id} cannot sync`),
}));

it.each([
  ['while the server is on', { enabled: true }, 'a', null],
  ['for an account that cannot sync', { enabled: true }, 'stuck', 'stuck cannot sync'],
  ['when the server was turned off during the call', { enabled: false }, 'a', 'turned off'],
])('queues or refuses changes %s', (_case, settings, accountId, refusal) => {
  vi.stubGlobal('AppEnv', { config: { get: () => settings } });
  vi.mocked(Actions.queueTasks).mockClear();
  const change = () => queue([{ accountId } as Task]);
  if (refusal) expect(change).toThrow(refusal);
  else change();
  expect(Actions.queueTasks).toHaveBeenCalledTimes(refusal ? 0 : 1);
});

import { beforeEach, expect, it, vi } from 'vitest';
import { resetCache } from './local-data';

const { state, send, showMessageBox } = vi.hoisted(() => ({
  state: { tasks: [] as object[], expiration: null as Date | null },
  send: vi.fn(),
  showMessageBox: vi.fn(),
}));
vi.mock('quenby-exports', () => ({
  localized: (text: string) => text,
  Message: { attributes: { pluginMetadata: { contains: () => null } } },
  DatabaseStore: {
    findAll: () => ({
      where: async () => [{ metadataForPluginId: () => ({ expiration: state.expiration }) }],
    }),
  },
  Platform: {
    isBrowser: () => false,
    ipcBridge: { send },
    dialogBridge: { showMessageBox },
  },
  TaskQueue: { queue: () => state.tasks },
}));
beforeEach(() => vi.clearAllMocks());

it.each<[before: string, tasks: object[], expiration: Date | null, asks: boolean]>([
  ['everything is done', [], null, false],
  ['a server has not heard of everything', [{}], null, true],
  ['a message can still be taken back', [], new Date(), true],
])('when %s, asks before the cache goes: %s', async (_, tasks, expiration, asks) => {
  Object.assign(state, { tasks, expiration });
  showMessageBox.mockResolvedValueOnce({ response: 0 });
  await resetCache();
  expect(showMessageBox).toHaveBeenCalledTimes(asks ? 1 : 0);
  expect(send).toHaveBeenCalledTimes(asks ? 0 : 1);
});

import { expect, it, vi } from 'vitest';
import { Thread } from '../../../src/flux/models/thread';
import { removeAndShow } from './remove-from-view';

const { actions, open, rows } = vi.hoisted(() => ({
  actions: { queueTasks: vi.fn(), popSheet: vi.fn(), setFocus: vi.fn() },
  open: { id: undefined as string | undefined },
  rows: [] as Thread[],
}));
vi.mock('./thread-list-store', () => ({
  ThreadListStore: {
    dataSource: () => ({
      count: () => rows.length,
      get: (index: number) => rows[index],
      indexOfId: (wanted: string) => rows.findIndex(({ id }) => id === wanted),
      isHeading: () => false,
    }),
  },
}));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/utils/message-row-ids')),
  Actions: actions,
  CategoryStore: { onceFoldersAreKnown: (act: () => void) => act() },
  ChangeFolderTask: class {},
  FocusedContentStore: { focusedId: () => open.id },
  FocusedPerspectiveStore: { current: () => ({ tasksForRemovingItems: () => [] }) },
}));

rows.push(...['a', 'b', 'c'].map(id => new Thread({ id })));

it.each([
  ['the next one', 'b', 1, 'c'],
  ['the one before', 'b', -1, 'a'],
  ['none behind the last', 'c', 1, undefined],
  ['none when only rows were ticked', undefined, 1, undefined],
] as const)('removes conversations and opens %s', (_name, openId, offset, next) => {
  actions.setFocus.mockClear();
  open.id = openId;
  removeAndShow(offset, [rows[0]!]);
  expect(actions.queueTasks).toHaveBeenCalled();
  expect(actions.setFocus.mock.calls.map(([{ item }]) => item.id)).toEqual(next ? [next] : []);
});

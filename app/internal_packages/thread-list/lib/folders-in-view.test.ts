import { afterEach, expect, it, vi } from 'vitest';
import { followFoldersInView } from './folders-in-view';

const { state, lookAtFolders } = vi.hoisted(() => ({
  state: { inView: {}, tellOfChange: () => {} },
  lookAtFolders: vi.fn(),
}));

const folder = (accountId: string, role: string) => ({ accountId, role });

vi.mock('quenby-exports', () => ({
  Actions: { lookAtFolders },
  CategoryStore: {
    getCategoriesWithRoles: (ids: string[], role: string) => ids.map(id => folder(id, role)),
  },
  FocusedPerspectiveStore: {
    current: () => state.inView,
    listen: (listener: () => void) => {
      state.tellOfChange = listener;
      return () => {};
    },
  },
}));

afterEach(() => vi.useRealTimers());

it.each([
  ['a folder', { categories: () => [folder('home', 'work')] }, [folder('home', 'work')]],
  [
    'drafts',
    { drafts: true, accountIds: ['a', 'b'] },
    [folder('a', 'drafts'), folder('b', 'drafts')],
  ],
  ['the inbox, of which servers tell', { categories: () => [folder('home', 'inbox')] }, null],
])('looks at %s at once, and again while somebody has it there', (_name, inView, folders) => {
  vi.useFakeTimers();
  vi.stubGlobal('document', { hasFocus: () => true });
  lookAtFolders.mockClear();
  state.inView = inView;
  const stop = followFoldersInView();
  state.tellOfChange();
  vi.advanceTimersByTime(15_000);
  expect(lookAtFolders.mock.calls).toEqual(folders ? [[folders], [folders]] : []);
  stop();
});

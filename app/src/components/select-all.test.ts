import { expect, it, vi } from 'vitest';
import type { ListDataSource } from './list-data-source';
import { selectAll } from './select-all';

const { showMessageBox } = vi.hoisted(() => ({ showMessageBox: vi.fn() }));
vi.mock('../platform/dialog-bridge', () => ({ dialogBridge: { showMessageBox } }));

const items = (count: number) => Array.from({ length: count }, (_, id) => ({ id: `${id}` }));

/** A list of this length that holds three rows. */
function list(length: number) {
  let selected = items(0);
  const selection = {
    ids: () => selected.map(({ id }) => id),
    set: (chosen: typeof selected) => (selected = chosen),
  };
  const source = {
    selection,
    itemsCurrentlyInViewMatching: (matches: (item: object) => boolean) => items(3).filter(matches),
    firstItems: async (count: number) => items(Math.min(length, count)),
  };
  return source as typeof source & ListDataSource<any>;
}

it.each([
  [2, 3, 0],
  [1000, 1000, 0],
  [10_001, 10_000, 1],
])('of %i selects %i, and says so when there are more', async (length, count, notices) => {
  showMessageBox.mockClear();
  const source = list(length);
  const done = selectAll(source);
  expect(source.selection.ids()).toHaveLength(3);
  await done;
  expect(source.selection.ids()).toHaveLength(count);
  expect(showMessageBox).toHaveBeenCalledTimes(notices);
});

it('leaves alone what the person has selected since', async () => {
  const source = list(1000);
  const done = selectAll(source, { where: { id: '1' } });
  expect(source.selection.ids()).toEqual(['1']);
  source.selection.set([]);
  await done;
  expect(source.selection.ids()).toEqual([]);
});

import { expect, it, vi } from 'vitest';
import { Thread } from '../flux/models/thread';
import { messageRowId, threadIdOfRow } from '../utils/message-row-ids';
import { ListDataSource } from './list-data-source';
import {
  MultiselectListInteractionHandler,
  type InteractionHandler,
} from './multiselect-list-interaction-handler';
import { MultiselectSplitInteractionHandler } from './multiselect-split-interaction-handler';

const workspace = vi.hoisted(() => ({ isListOnTop: true }));
vi.mock('../flux/stores/workspace-store', () => ({
  WorkspaceStore: { topSheet: () => ({ root: workspace.isListOnTop }) },
}));
vi.mock('../flux/stores/database-store', () => ({ DatabaseStore: { listen: () => () => {} } }));

/** "b" is a conversation that shows its two messages below it. */
const ids = ['a', 'b', messageRowId('b', '2'), messageRowId('b', '1'), 'c', 'd'];
const rows = ids.map(id => new Thread({ id }));
const row = (id: string) => rows.find(one => one.id === id)!;

/** What is open, where the keyboard stands, and what is selected: "a/b/cd". A message is a "-". */
type State = string;
type Gesture = (handler: InteractionHandler<Thread>) => void;

const click =
  (id: string): Gesture =>
  handler =>
    handler.onClick(row(id));
const toggle =
  (id: string): Gesture =>
  handler =>
    handler.onMetaClick(row(id));
const extend =
  (id: string): Gesture =>
  handler =>
    handler.onShiftClick(row(id));
const selectAll: Gesture = handler => handler.onSelect(rows);
const deselect: Gesture = handler => handler.onDeselect();
const selectItem: Gesture = handler => handler.onSelectKeyboardItem();
const enter: Gesture = handler => handler.onEnter();
const down: Gesture = handler => handler.onShift(1);
const up: Gesture = handler => handler.onShift(-1);
const selectDown: Gesture = handler => handler.onShift(1, { select: true });

function after(
  Handler: typeof MultiselectListInteractionHandler | typeof MultiselectSplitInteractionHandler,
  state: State,
  gesture: Gesture,
  items: readonly Thread[] = rows,
): State {
  let [focusedId, cursorId, selected] = state.split('/') as [string, string, string];
  const dataSource = new ListDataSource.DumbArrayDataSource<Thread>();
  dataSource.setItems(items);
  dataSource.selection.set([...selected].map(row));
  gesture(
    new Handler<Thread>({
      dataSource,
      focused: focusedId ? row(focusedId) : null,
      focusedId,
      keyboardCursorId: cursorId,
      // A message stands for its conversation, and what is opened gets the cursor too.
      onFocusItem(item) {
        focusedId = threadIdOfRow(item?.id ?? '');
        cursorId = focusedId || cursorId;
      },
      onSetCursorPosition: item => (cursorId = threadIdOfRow(item?.id ?? '')),
    }),
  );
  const selectedIds = dataSource.selection.ids().map(id => (id === threadIdOfRow(id) ? id : '-'));
  return `${focusedId}/${cursorId}/${selectedIds.join('')}`;
}

it.each<[string, State, Gesture, State]>([
  ['a click opens', '//', click('b'), 'b/b/'],
  ['Enter opens what the keyboard stands on', '/c/a', enter, 'c/c/a'],
  ['Enter needs a place', '//a', enter, '//a'],
  ['a tick also moves the keyboard', '/a/a', toggle('c'), '/c/ac'],
  ['a tick taken away too', '/a/ac', toggle('c'), '/c/a'],
  ['the key ticks where the keyboard stands', '/c/a', selectItem, '/c/ac'],
  ['Shift extends', '/a/a', extend('d'), '/d/abcd'],
  ['Down begins with the first row', '//', down, '/a/'],
  ['Down stops at the end', '/d/', down, '/d/'],
  ['Down leads past the messages of an open conversation', '/b/', down, '/c/'],
  ['Up too', '/c/', up, '/b/'],
  ['Shift+Down selects on the way', '/c/', selectDown, '/d/cd'],
  ['all can be deselected', '/c/acd', deselect, '/c/'],
])('in a list that has the window to itself, %s', (_name, state, gesture, expected) => {
  expect(after(MultiselectListInteractionHandler, state, gesture)).toBe(expected);
});

it('goes from one conversation to the next while one lies over the list', () => {
  workspace.isListOnTop = false;
  expect(after(MultiselectListInteractionHandler, 'c/a/', down)).toBe('d/d/');
  workspace.isListOnTop = true;
});

it.each<[string, State, Gesture, State]>([
  ['a click opens, and ends the selection', '/a/ac', click('d'), 'd/d/'],
  ['a modified click selects the open one too', 'a/a/', toggle('c'), '/a/ac'],
  ['a modified click on the open one closes it', 'a/a/', toggle('a'), '/a/'],
  ['with nothing open, it opens', '//', toggle('c'), 'c/c/'],
  ['a selection that shrinks to one opens it', '/a/ac', toggle('c'), 'a/a/'],
  ['Shift extends from the open one', 'c/c/', extend('d'), '/c/cd'],
  ['Down opens the next one', 'c/c/', down, 'd/d/'],
  ['Down moves through a selection', '/a/ad', down, '/b/ad'],
  ['Shift+Down selects the open one and the next', 'c/c/', selectDown, '/d/cd'],
  ['Shift+Down in the last row leaves it open', 'd/d/', selectDown, 'd/d/'],
  ['selecting everything closes the open one', 'c/c/', selectAll, '/c/ab--cd'],
])('beside the reading pane, %s', (_name, state, gesture, expected) => {
  expect(after(MultiselectSplitInteractionHandler, state, gesture)).toBe(expected);
});

it.each<[string, State, Gesture, string, State]>([
  ['above all others', '//', down, 'a', 'b/b/'],
  ['above the open one', 'b/b/', up, 'a', 'b/b/'],
  ['between others', 'b/b/', down, 'c', 'd/d/'],
])('passes over a heading %s', (_name, state, gesture, heading, expected) => {
  const isHeading = vi.spyOn(ListDataSource.prototype, 'isHeading');
  isHeading.mockImplementation(item => item.id === heading);
  expect(after(MultiselectSplitInteractionHandler, state, gesture)).toBe(expected);
  isHeading.mockRestore();
});

it.each([MultiselectListInteractionHandler, MultiselectSplitInteractionHandler])(
  'keeps a conversation open when there is nowhere to go (%o)',
  Handler => {
    workspace.isListOnTop = false;
    expect(after(Handler, 'a/a/', down, [])).toBe('a/a/');
    workspace.isListOnTop = true;
  },
);

/*
 * Exercises which item is open and where the cursor stands, as actions, database changes, layout
 * changes and removed accounts alter them. Before each test the setup opens a page, drops the
 * loaded modules and imports them again, so the store starts empty. The tests then act through
 * Actions, DatabaseStore or the settings and read the store back, while `notices` records what
 * listeners were told.
 */
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';
import { stubDocument } from '../../../../testing/stub-document';
import type { Thread as ThreadModel } from '../models/thread';

let page: PageInProcess;
let store: typeof import('./focused-content-store').FocusedContentStore;
let Actions: typeof import('../actions').Actions;
let changeData: (type: string, thread: ThreadModel) => void;
let thread: (id: string, subject?: string) => ThreadModel;
/** The collections that each notice was about. */
const notices: string[] = [];

beforeEach(async () => {
  const accounts = [{ id: 'a', __cls: 'Account', emailAddress: 'a@b.c' }];
  page = await PageInProcess.open({
    settings: { accounts, 'core.workspace.mode': 'split' },
  });
  stubDocument();
  vi.resetModules();
  const { CommandRegistry } = await import('../../registries/command-registry');
  Object.assign(AppEnv, { commands: new CommandRegistry() });
  ({ FocusedContentStore: store } = await import('./focused-content-store'));
  ({ Actions } = await import('../actions'));
  const { DatabaseStore } = await import('./database-store');
  const { DatabaseChangeRecord } = await import('./database-change-record');
  // Announces a change without writing to the database, as the store looks only at the record it
  // is given.
  changeData = (type, changed) =>
    DatabaseStore.trigger(
      new DatabaseChangeRecord({
        type: type as 'persist',
        objectClass: 'Thread',
        objects: [changed],
        objectsRawJSON: [],
      }),
    );
  // From the same fresh modules as the store: its instanceof check would refuse a Thread built on
  // an earlier copy of Model.
  const { Thread } = await import('../models/thread');
  thread = (id, subject) => new Thread({ id, subject, accountId: 'a' });
  notices.length = 0;
  store.listen(({ impactsCollection }) =>
    notices.push(['thread', 'contact'].filter(impactsCollection).join()),
  );
});
afterEach(() => page.close());
afterAll(removePagePrograms);

const focus = (item: object | null, usingClick?: boolean) =>
  Actions.setFocus({ collection: 'thread', item: item as ThreadModel, usingClick });

it('holds what is open as it is in the database now', () => {
  focus(thread('1', 'old'), true);
  // The same id is already open, so this call changes neither the held item nor the click flag.
  focus(thread('1', 'newer'));
  expect([store.focused('thread').subject, store.didFocusUsingClick('thread')]).toEqual([
    'old',
    true,
  ]);
  changeData('persist', thread('1', 'newest'));
  changeData('persist', thread('2'));
  expect(store.focused('thread').subject).toBe('newest');
  expect(store.keyboardCursor('thread').subject).toBe('newest');
  changeData('unpersist', thread('1'));
  expect(store.focused('thread')).toBeNull();
  // One each for the first focus, the newest version and the deletion, though the last two change
  // focus and cursor together. The repeated focus and thread 2 give none.
  expect(notices).toEqual(['thread', 'thread', 'thread']);
});

it('opens the thread of a row that stands for one of its messages', () => {
  const whole = thread('whole');
  focus(Object.assign(thread('row'), { __subRowOf: 'whole', __thread: whole }));
  expect(store.focused('thread')).toBe(whole);
});

// The first item has an id but is no Model instance; the second passes that check as null and
// fails on the collection.
it.each([
  [{ collection: 'thread', item: { id: '1' } }, 'requires a Model or null'],
  [{ collection: '', item: null }, 'requires a collection'],
])('refuses %j', (change, message) => {
  expect(() => Actions.setFocus(change as never)).toThrow(`focus() ${message}`);
  expect(() => Actions.setCursorPosition(change as never)).toThrow(`focusKeyboard() ${message}`);
});

it('turns the open conversation into the cursor where only the list is shown, and back', async () => {
  const { WorkspaceStore } = await import('./workspace-store');
  focus(thread('1'));
  WorkspaceStore.defineSheet('Drafts', { root: true }, { list: ['DraftList'] });
  // This sheet has only a list, so the layout leaves 'split' and the focus moves into the cursors.
  Actions.selectRootSheet(WorkspaceStore.Sheet.Drafts!);
  expect([store.focusedId('thread'), store.keyboardCursorId('thread')]).toEqual([undefined, '1']);
  expect(store.keyboardCursorEnabled()).toBe(true);
  Actions.selectRootSheet(WorkspaceStore.Sheet.Threads!);
  expect(store.focusedId('thread')).toBe('1');
});

it('forgets what belongs to a removed account', () => {
  focus(thread('1'));
  page.config.set('accounts', []);
  page.config.set('accountsVersion', 2);
  // Undefined, and not null as after a deletion: the entry itself is taken out.
  expect(store.focused('thread')).toBeUndefined();
});

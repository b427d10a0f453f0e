/*
 * Tests which sheets and columns a window shows, with the real actions, commands and focus store
 * working together. Each page starts with its own window type and workspace settings, and the
 * store is loaded after that, because it reads both in its constructor. Tests then focus
 * conversations, dispatch commands or report a page width, and compare the layout mode and the ids
 * of the stack from the root upwards. Reopening a page with chosen settings shows what the store
 * takes from them.
 */
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';
import { stubDocument } from '../../../../testing/stub-document';
import type { Thread as ThreadModel } from '../models/thread';

let page: PageInProcess;
let store: typeof import('./workspace-store').WorkspaceStore;
let Actions: typeof import('../actions').Actions;
let FocusedContentStore: typeof import('./focused-content-store').FocusedContentStore;
let thread: (id: string) => ThreadModel;

async function open(windowType = 'default', workspace: object = {}) {
  page = await PageInProcess.open({ windowType, settings: { 'core.workspace': workspace } });
  stubDocument();
  vi.resetModules();
  const { CommandRegistry } = await import('../../registries/command-registry');
  // The store registers its commands during import in a main window, so the registry has to be in
  // AppEnv by then.
  Object.assign(AppEnv, { commands: new CommandRegistry(), onWindowPropsReceived: vi.fn() });
  ({ WorkspaceStore: store } = await import('./workspace-store'));
  ({ Actions } = await import('../actions'));
  ({ FocusedContentStore } = await import('./focused-content-store'));
  const { installHub } = await import('../../global/hub');
  // setResponsiveLayout finds the focused conversation through the hub and not through an import.
  installHub({ FocusedContentStore } as never);
  const { Thread } = await import('../models/thread');
  thread = id => new Thread({ id, accountId: 'a' });
}
beforeEach(() => open());
afterEach(() => page.close());
afterAll(removePagePrograms);

const stack = () => store.sheetStack().map(({ id }) => id);
const focus = (item: ThreadModel | null) => Actions.setFocus({ collection: 'thread', item });
const dispatch = (command: string) => AppEnv.commands.dispatch(command);

it('gives an open conversation a sheet of its own in the list layout only', async () => {
  focus(thread('1'));
  focus(thread('2'));
  // The second conversation adds no sheet, since Thread is already on top and just shows another
  // item.
  expect(stack()).toEqual(['Threads', 'Thread']);
  dispatch('core:pop-sheet');
  expect(stack()).toEqual(['Threads']);
  // Popping the Thread sheet also clears the focus; otherwise the list would still have an open
  // conversation.
  expect(FocusedContentStore.focused('thread')).toBeNull();

  // The suffix tells the present state of the mode: "off" is the command that switches to a mode
  // not in use.
  dispatch('navigation:split-mode-off');
  focus(thread('1'));
  expect([store.layoutMode(), ...stack()]).toEqual(['split', 'Threads']);
});

it('returns from a conversation that was opened over another sheet one step at a time', () => {
  store.defineSheet('Preferences', {}, { list: ['Preferences'] });
  focus(thread('1'));
  Actions.pushSheet(store.Sheet.Preferences!);
  focus(thread('2'));
  // Thread may lie in the stack twice, because followFocus looks at the top sheet alone and finds
  // Preferences there.
  expect(stack()).toEqual(['Threads', 'Thread', 'Preferences', 'Thread']);
  Actions.popSheet();
  // Clearing the focus after the pop does not pop again: Preferences is on top by then, not
  // Thread.
  expect(stack()).toEqual(['Threads', 'Thread', 'Preferences']);
});

it('keeps a chosen layout, and offers the menu one command for each', () => {
  focus(thread('1'));
  dispatch('navigation:splitVertical-mode-off');
  expect(page.config.get('core.workspace.mode')).toBe('splitVertical');
  // A change of layout closes the conversation and goes back to the root sheet.
  expect([...stack(), FocusedContentStore.focused('thread')]).toEqual(['Threads', null]);
  const offered = ['list', 'split', 'splitVertical'].flatMap(mode =>
    ['on', 'off']
      .map(state => `navigation:${mode}-mode-${state}`)
      .filter(command => AppEnv.commands.listenerCountForCommand(command) > 0),
  );
  // The chosen mode has traded its "off" command for an "on" one, and the commands registered
  // before are gone.
  expect(offered).toEqual([
    'navigation:list-mode-off',
    'navigation:split-mode-off',
    'navigation:splitVertical-mode-on',
  ]);
});

it.each([
  ['default', 'split', {}, 'split'],
  ['default', 'split', { list: ['DraftList'] }, 'list'],
  ['composer', 'split', { popout: ['Center'] }, 'popout'],
  ['composer', 'list', {}, 'list'], // no root sheet yet
])('in a %s window that prefers "%s", a root sheet with %j is shown as %s', async (...row) => {
  const [windowType, mode, columns, effective] = row;
  await page.close();
  await open(windowType, { mode });
  // Rows without columns keep what the window has by itself: the Threads sheet in a main window,
  // and no root sheet in a composer.
  if (Object.keys(columns).length > 0) {
    store.defineSheet('Other', { root: true }, columns);
    Actions.selectRootSheet(store.Sheet.Other!);
  }
  expect(store.layoutMode()).toBe(effective);
});

it('lets only the first root sheet take the window by being defined', async () => {
  await page.close();
  await open('composer');
  const changes = vi.fn();
  store.listen(changes);
  store.defineSheet('Quiet', { root: true, silent: true }, { list: ['Center'] });
  // A silent root sheet can be selected later, but does not take even an empty window on its own.
  expect(store.topSheet()).toBeUndefined();
  store.defineSheet('First', { root: true }, { list: ['Center'] });
  store.defineSheet('Second', { root: true }, { list: ['Center'] });
  expect(stack()).toEqual(['First']);
  expect(store.Sheet.First!.columns.list![0]).toBe(store.Location.Center);
  // Selecting First triggers at once, while the three definitions share one delayed notice.
  await vi.waitFor(() => expect(changes).toHaveBeenCalledTimes(2)); // selected, and defined
});

it('refuses what is no root sheet, and what is no location', () => {
  expect(() => Actions.selectRootSheet(undefined!)).toThrow('undefined is not a valid sheet.');
  expect(() => Actions.selectRootSheet(store.Sheet.Thread!)).toThrow(
    'is not registered as a root sheet.',
  );
  expect(() => Actions.toggleWorkspaceLocationHidden({} as never)).toThrow(
    'pass a WorkspaceStore.Location',
  );
});

it('remembers hidden columns, but never hides the sidebar while it is a drawer', async () => {
  const { RootSidebar, ThreadList } = store.Location;
  Actions.toggleWorkspaceLocationHidden(RootSidebar!);
  Actions.toggleWorkspaceLocationHidden(ThreadList!);
  // The second toggle shows the list again and removes its entry, so just the sidebar remains in
  // the settings.
  Actions.toggleWorkspaceLocationHidden(ThreadList!);
  const hidden = page.config.get('core.workspace.hiddenLocations');
  expect(Object.keys(hidden)).toEqual(['RootSidebar']);
  await page.close();
  await open('default', { hiddenLocations: hidden });
  expect(store.isLocationHidden(store.Location.RootSidebar)).toBe(true);
  store.setResponsiveLayout({ compact: false, sidebarDrawer: true });
  // The sidebar is still recorded as hidden, but as a drawer it takes no room from the other
  // columns, so the record is passed over.
  expect(store.isLocationHidden(store.Location.RootSidebar)).toBe(false);
});

it('shows the column beside the conversation only when asked where there is little room', () => {
  const { MessageListSidebar } = store.Location;
  const isHidden = () => store.isLocationHidden(MessageListSidebar);
  const change = (tight: boolean) =>
    store.setResponsiveLayout({ compact: false, sidebarDrawer: false, tight });
  change(true);
  expect(isHidden()).toBe(true);
  Actions.toggleWorkspaceLocationHidden(MessageListSidebar!);
  expect(isHidden()).toBe(false);
  // This takes the wish back, yet the column shows again below: the wish counts in a tight window,
  // and the ordinary record of hidden columns was not touched.
  Actions.toggleWorkspaceLocationHidden(MessageListSidebar!);
  change(false);
  expect(isHidden()).toBe(false);
});

it('keeps the open conversation in sight while the page becomes narrow and wide again', async () => {
  await page.close();
  await open('default', { mode: 'split' });
  focus(thread('1'));
  store.setResponsiveLayout({ compact: true, sidebarDrawer: true });
  // Although split is still preferred, a compact page counts as list, so the conversation that was
  // beside the list needs a sheet above it.
  expect([store.layoutMode(), ...stack()]).toEqual(['list', 'Threads', 'Thread']);
  store.setResponsiveLayout({ compact: false, sidebarDrawer: false });
  expect([store.layoutMode(), ...stack()]).toEqual(['split', 'Threads']);
  // The sheet was taken away without popSheet, which would have cleared the focus too.
  expect(FocusedContentStore.focusedId('thread')).toBe('1');
});

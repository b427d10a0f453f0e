/*
 * Loads the preferences store into a fresh page for each test, as the main window or another one,
 * and drives it through its methods, actions, commands and messages from the main process. What
 * matters is the order of tabs, which tab and account stay selected, and that only the main window
 * acts on a request to open the preferences.
 */
import { afterAll, afterEach, expect, it, vi } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';
import { stubDocument } from '../../../../testing/stub-document';

let page: PageInProcess;
let store: typeof import('./preferences-ui-store').PreferencesUIStore;
let Actions: typeof import('../actions').Actions;
let WorkspaceStore: typeof import('./workspace-store').WorkspaceStore;

async function open(windowType = 'default') {
  page = await PageInProcess.open({ windowType });
  stubDocument();
  vi.resetModules();
  const { CommandRegistry } = await import('../../registries/command-registry');
  // The store adds its commands while it is being imported, so the registry has to be there first.
  Object.assign(AppEnv, { commands: new CommandRegistry(), onWindowPropsReceived: vi.fn() });
  ({ PreferencesUIStore: store } = await import('./preferences-ui-store'));
  ({ Actions } = await import('../actions'));
  ({ WorkspaceStore } = await import('./workspace-store'));
  // Without this sheet, opening the preferences would find nothing to push.
  WorkspaceStore.defineSheet('Preferences', {}, { list: ['Preferences'] });
}
afterEach(() => page.close());
afterAll(removePagePrograms);

const tab = (tabId: string, order?: number) =>
  new store.TabItem({ tabId, order, displayName: tabId, componentClassFn: () => () => null });
const tabIds = () => store.tabs().map(({ tabId }) => tabId);
const showMainWindow = ['command', 'application:show-main-window'];

it('lists tabs by their order, and those without one last as they came', async () => {
  await open();
  const listener = vi.fn();
  store.listen(listener);
  const templates = tab('Templates');
  // An order of 0 counts as none, so Zero ends up behind Templates, which was registered before
  // it. The others sort as 1, 2.5 and 5.
  for (const each of [templates, tab('Rules', 5), tab('Zero', 0), tab('Groups', 2.5), tab('A', 1)])
    store.registerPreferencesTab(each);
  expect(tabIds()).toEqual(['A', 'Groups', 'Rules', 'Templates', 'Zero']);
  // Five registrations in a row are debounced into a single trigger.
  await vi.waitFor(() => expect(listener).toHaveBeenCalledOnce());

  // A tab can be taken out by the object itself or by its id.
  store.unregisterPreferencesTab(templates);
  store.unregisterPreferencesTab('Zero');
  expect(tabIds()).toEqual(['A', 'Groups', 'Rules']);
});

it('keeps the account that a tab was opened for until another one is named', async () => {
  await open();
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  for (const id of ['Mail Rules', 'General']) store.registerPreferencesTab(tab(id));
  // Registering General selects it, whatever was registered before.
  expect(store.selection()).toEqual({ tabId: 'General', accountId: null });
  Actions.switchPreferencesTab('Mail Rules', { accountId: 'a' });
  Actions.switchPreferencesTab('General');
  Actions.switchPreferencesTab('Unknown', { accountId: 'b' });
  // The second switch names no account and so keeps a. The third is dropped as a whole, so its
  // account b is not taken over either.
  expect(store.selection()).toEqual({ tabId: 'General', accountId: 'a' });
  expect(warn.mock.calls).toEqual([
    ['[preferences] ignoring a switch to unregistered tab "Unknown"'],
  ]);
});

it('opens one sheet, whoever asks', async () => {
  await open();
  page.tell('open-preferences');
  Actions.openPreferences();
  expect(WorkspaceStore.sheetStack().map(({ id }) => id)).toEqual(['Threads', 'Preferences']);
  // Both requests bring the main window to the front, but the second finds the sheet on top
  // already and pushes no other.
  expect(page.sent).toEqual([showMainWindow, showMainWindow]);
});

it('leaves it to the main window from every other one', async () => {
  await open('composer');
  const asked = vi.fn();
  Actions.switchPreferencesTab.listen(asked);
  store.registerPreferencesTab(tab('Shortcuts'));
  AppEnv.commands.dispatch('core:show-keybindings');
  // The command fires the actions in any window. Here the store does not listen to them, so its
  // selection stays empty and no message is sent.
  expect(asked).toHaveBeenCalledExactlyOnceWith('Shortcuts');
  expect(store.selection().tabId).toBeNull();
  expect(page.sent).toEqual([]);
});

import { EventEmitter } from 'node:events';
import { beforeEach, expect, it, vi } from 'vitest';
import type { HostWindow } from '../../../host/contract';
import type { MenuItem } from '../../menus/menu-item';
import { platformMenu } from '../../menus/platform-menu';
import { acceleratorForCommand } from './accelerators';
import { ApplicationMenu, type BuiltMenuItem } from './application-menu';
import type { QuenbyWindow } from './quenby-window';
import type { AutoUpdateManager, UpdateState } from './updates/autoupdate-manager';

const KEYSTROKES = { 'core:undo': ['mod+z'] };

const sendCommand = vi.fn();
/**
 * Reassigned when a window closes, so the menu gets a function that reads this variable and not
 * the array itself.
 */
let windows: QuenbyWindow[];
let updates: AutoUpdateManager;
let menu: ApplicationMenu;

beforeEach(() => {
  // The mock is shared by all tests and would otherwise keep the calls of earlier ones.
  sendCommand.mockReset();
  windows = [];
  updates = Object.assign(new EventEmitter(), {
    getState: (): UpdateState => 'unsupported',
  }) as AutoUpdateManager;
  menu = new ApplicationMenu({
    version: '1.2.0',
    devMode: true,
    developerToolsAvailable: true,
    autoUpdateManager: updates,
    getOpenWindows: () => windows,
    sendCommand,
    quit: () => {},
  });
});

/** A window as far as a menu knows it. */
function openWindow(windowType: string, title?: string) {
  // The menu listens to this emitter for `focus` and `closed`, and `state` can be altered by a
  // test later on.
  const hostWindow = Object.assign(new EventEmitter(), { state: { isFullScreen: false } });
  const window = {
    hostWindow: hostWindow as unknown as HostWindow,
    windowType,
    loadSettings: () => ({ title }),
    show: vi.fn(),
    focus: vi.fn(),
  };
  // The window is in the list before the menu hears of it, so a menu built at that moment can
  // already show it.
  windows.push(window as unknown as QuenbyWindow);
  menu.addWindow(window as unknown as QuenbyWindow);
  return {
    ...window,
    close() {
      // Taken out before the event is emitted, so that a menu built in response no longer finds
      // it.
      windows = windows.filter(other => other.hostWindow !== window.hostWindow);
      hostWindow.emit('closed');
    },
  };
}

const all = (items: readonly BuiltMenuItem[]): BuiltMenuItem[] =>
  items.flatMap(item => [item, ...all(item.submenu ?? [])]);
/**
 * Searches the current menu on each call. An item kept from an earlier call may belong to a menu
 * that has been replaced since.
 */
const find = (label: string) => all(menu.menu).find(item => item.label === label);
/**
 * Every item sends the same command; the label goes along as `args`, so a test can tell which one
 * was clicked.
 */
const template = (...labels: string[]): MenuItem[] => [
  { label: 'Edit', submenu: labels.map(label => ({ label, command: 'core:undo', args: label })) },
];

it('is that of the window that was last turned to', () => {
  const main = openWindow('default');
  const composer = openWindow('composer');
  menu.update(main.hostWindow, template('of main'), KEYSTROKES);
  menu.update(composer.hostWindow, template('of composer'), {});
  // The composer's template came later but has not taken over, as its window has not been focused.
  // `mod+z` is written as `CmdOrCtrl+Z`.
  expect(find('of main')?.accelerator).toBe('CmdOrCtrl+Z');

  composer.hostWindow.emit('focus');
  expect(find('of main')).toBeUndefined();
  find('of composer')!.click!();
  expect(sendCommand).toHaveBeenCalledWith('core:undo', 'of composer');

  // Closing the window does not take its menu away: it stays until another window gets the focus.
  composer.close();
  expect(find('of composer')).toBeDefined();
  main.hostWindow.emit('focus');
  expect(find('of main')).toBeDefined();
});

it('adds the version, the other windows and what the program knows of itself', () => {
  const main = openWindow('default', 'Message Viewer');
  const tasks = openWindow('tasks', 'Tasks in a window');
  openWindow('contacts', 'Contacts in a window');
  const thread = openWindow('thread-popout');
  const linux = platformMenu({ platform: 'linux', developerToolsAvailable: true });
  menu.update(main.hostWindow, linux, {});

  expect(find('Version 1.2.0')).toBeDefined();
  expect(find('Run with Debug Flags')?.checked).toBe(true);
  // Takes what lies between the fixed `Tasks` entry and the separator that ends the list. An entry
  // without a label is shown by its `id` or type, which is why the result begins with `separator`.
  const listed = () => {
    const items = find('Window')!.submenu!.map(({ label, id, type }) => label ?? id ?? type);
    return items.slice(items.indexOf('Tasks') + 1, items.indexOf('window-list-separator'));
  };
  // The main window and the contacts window are open but not listed, and the thread window, which
  // has no title, appears as `Window`.
  expect(listed()).toEqual(['separator', 'Tasks in a window', 'Window']);
  find('Tasks in a window')!.click!();
  expect(tasks.show).toHaveBeenCalled();
  thread.close();
  expect(listed()).toEqual(['separator', 'Tasks in a window']);

  Object.assign(main.hostWindow.state, { isFullScreen: true });
  // Changing the state alone has no effect on a menu that is already built; opening the composer
  // has it built anew, and then the entry shows.
  expect(find('Exit Full Screen')?.visible).toBe(false);
  openWindow('composer');
  expect(find('Exit Full Screen')?.visible).toBe(true);
});

it.each([
  ['idle', 'Check for Updates'],
  ['downloading', 'Downloading Update'],
  ['update-available', 'Restart and Install Update'],
  ['unsupported', undefined],
] as [UpdateState, string | undefined][])('offers in the state %s: %s', (state, shown) => {
  const main = openWindow('default');
  // A template for Windows, which hides the list of open windows of the same name within this
  // test.
  const windows = platformMenu({ platform: 'win32', developerToolsAvailable: true });
  menu.update(main.hostWindow, windows, {});
  updates.emit('state-changed', state);
  const labels = ['Check for Updates', 'Downloading Update', 'Restart and Install Update'];
  // `find` gives `undefined` if none of the three is visible, which is what the state
  // `unsupported` expects.
  expect(labels.find(label => find(label)!.visible)).toBe(shown);
});

it.each([
  ['mod+shift+z', 'CmdOrCtrl+Shift+Z'],
  ['command+ctrl+f', 'Command+Ctrl+F'],
  ['f11', 'F11'],
  ['mod+,', 'CmdOrCtrl+,'],
  ['meta+alt+i', 'meta+Alt+I'],
])('writes %s as %s', (keystroke, accelerator) => {
  // The second shortcut, `mod+y`, is ignored. `meta` is not among the known modifiers and stays as
  // it is, while the key at the end is put in capitals: `meta+alt+i` becomes `meta+Alt+I`.
  expect(acceleratorForCommand('x', { x: [keystroke, 'mod+y'] })).toBe(accelerator);
});

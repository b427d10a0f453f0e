// @vitest-environment jsdom
import { beforeAll, beforeEach, expect, it, vi } from 'vitest';
import type { MenuItem } from '../../menus/menu-item';
import { CommandRegistry } from '../registries/command-registry';

const send = vi.fn();
let MenuManager: typeof import('./menu-manager').MenuManager;

beforeAll(async () => {
  const boot = { platform: 'linux', app: { developerToolsAvailable: false } };
  Object.assign(window, { quenbyHost: { boot, send, on: () => () => {} } });
  ({ MenuManager } = await import('./menu-manager'));
});
beforeEach(() => {
  vi.useFakeTimers();
  send.mockClear();
  const keystrokes = {
    'core:undo': ['mod+z', 'alt+backspace'],
    'navigation:go-to-inbox': ['g i', 'f5', 'i'],
    'core:archive-item': ['e', 'shift+i', 'meta+shift+k'],
  };
  vi.stubGlobal('AppEnv', {
    commands: new CommandRegistry(),
    packages: { getPackageNamed: (name: string) => (name === 'contacts' ? {} : undefined) },
    keymaps: { onDidReloadKeymap: () => {}, getBindingsForAllCommands: () => keystrokes },
  });
});

it('offers only what somebody in the window acts on, with keys that a menu can show', () => {
  const manager = new MenuManager();
  const latest = () => {
    vi.advanceTimersByTime(200);
    const [channel, template, keystrokes] = send.mock.lastCall!;
    expect(channel).toBe('update-application-menu');
    return { template: template as MenuItem[], keystrokes };
  };
  const find = (id: string, label: string) =>
    latest()
      .template.find(menu => menu.id === id)!
      .submenu!.find(item => item.label === label)!;

  expect(latest().keystrokes).toEqual({
    'core:undo': ['mod+z', 'alt+backspace'],
    'navigation:go-to-inbox': ['f5'],
  });
  expect(send).toHaveBeenCalledOnce();
  expect(find('File', 'Print Current Thread').enabled).toBe(false);
  expect(find('Window', 'Contacts').visible).toBe(true);
  expect(find('Window', 'Tasks').visible).toBe(false);

  AppEnv.commands.add(document.body, {
    'core:print-thread': () => {},
    'navigation:split-mode-off': () => {},
  });
  expect(find('File', 'Print Current Thread').enabled).toBe(true);
  const reading = latest()
    .template.find(menu => menu.id === 'View')!
    .submenu!.filter(item => item.type === 'radio' && item.visible);
  expect(reading).toEqual([expect.objectContaining({ command: 'navigation:split-mode-off' })]);

  const added = manager.add([
    { label: 'Thread', submenu: [{ label: 'Translate' }] },
    { label: 'Notes', submenu: [{ label: 'New Note', command: 'notes:add' }] },
  ]);
  expect(find('Thread', 'Translate')).toBeDefined();
  expect(latest().template.at(-1)).toMatchObject({ label: 'Notes', enabled: false });
  added.dispose();
  expect(find('Thread', 'Translate')).toBeUndefined();
  expect(latest().template.at(-1)!.id).toBe('Help');
});

/*
 * Checks the finished template of each platform by its top-level labels and its number of distinct
 * commands, and checks that the developer tools can be left out. Both tests go through
 * `platformMenu`, so they also cover the removal of entries that need a web site.
 */
import { expect, it } from 'vitest';
import type { MenuItem } from './menu-item';
import { platformMenu } from './platform-menu';

/**
 * Parents come before their children, at any depth.
 */
const all = (items: readonly MenuItem[]): MenuItem[] =>
  items.flatMap(item => [item, ...all(item.submenu ?? [])]);
/**
 * Separators and plain labels have no command and drop out. The set counts a command once even if
 * two entries send it, as with `window:install-package`.
 */
const commandsOf = (items: readonly MenuItem[]) =>
  new Set(all(items).flatMap(({ command }) => command ?? []));

it.each([
  // its menus, or plain items by their label, and how many commands there are in all
  ['darwin', 'Quenby File Edit View Thread Developer Window Help', 84],
  ['linux', 'File Edit View Thread Developer Window Help', 76],
  [
    'win32',
    'Edit View Thread Developer Window - Help... Getting Started Guide... View License - Sync New Mail Now - Preferences ' +
      'Add Account... Change Theme... Install Theme... - VERSION Restart and Install Update ' +
      'Check for Updates Downloading Update - Print Current Thread - Exit',
    76,
  ],
] as const)('%s has its own menu bar', (platform, labels, commands) => {
  // The Windows row expects no `Contact Support...`, and the counts agree: they hold while
  // `WEB_SITE` is not set.
  const menu = platformMenu({ platform, developerToolsAvailable: true });
  expect(menu.map(({ label = '-' }) => label).join(' ')).toBe(labels);
  expect(commandsOf(menu).size).toBe(commands);
});

it('offers the tools of developers in their builds only', () => {
  const menu = platformMenu({ platform: 'linux', developerToolsAvailable: false });
  const developer = menu.find(({ id }) => id === 'Developer')!;
  // Being first shows that the separator has gone along with the debug entry.
  expect(developer.submenu![0]!.label).toBe('Calendar Preview');
  expect(commandsOf(menu)).not.toContain('window:toggle-dev-tools');
});

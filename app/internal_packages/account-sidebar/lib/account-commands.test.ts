import { beforeEach, expect, it, vi } from 'vitest';
import { CommandRegistry } from '../../../src/registries/command-registry';
import { stubDocument } from '../../../../testing/stub-document';
import { menuTemplate, register } from './account-commands';

const focused = vi.hoisted(() => vi.fn());

vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/intl')),
  Platform: { isBrowser: () => false },
  MenuHelpers: await import('../../../src/menu-helpers'),
  Actions: { focusDefaultMailboxPerspectiveForAccounts: focused },
}));

type Template = { label: string; submenu: { id?: string; label?: string }[] }[];
let template: Template;

beforeEach(() => {
  focused.mockClear();
  stubDocument();
  const submenu = [{ id: 'window-list-separator' }, { id: 'account-shortcuts-separator' }, {}];
  template = [{ label: '&Window', submenu }];
  const menu = { template, update: vi.fn() };
  vi.stubGlobal('AppEnv', { commands: new CommandRegistry(), menu, isVisible: () => true });
});

const accounts = (names: string) => [...names].map(id => ({ id, label: id })) as never;

it.each([
  ['a', ['a'], ['✓a']],
  ['abc', ['a', 'b', 'c'], ['✓All Accounts', 'a', 'b', 'c']],
  ['abc', ['b'], ['All Accounts', 'a', '✓b', 'c']],
  ['abc', [], ['All Accounts', 'a', 'b', 'c']],
  ['abcdefghi', [], ['All Accounts', ...'abcdefghi']], // no key has a 10
])('the menu for %s while %j are shown is %j', (names, sidebarAccountIds, labels) => {
  const items = menuTemplate(accounts(names), sidebarAccountIds, { clickHandlers: true });
  expect(items.map(({ checked, label }) => (checked ? `✓${label}` : label))).toEqual(labels);
  expect(items.map(item => item.accelerator)).toEqual(
    labels.map((_, i) => (i < 9 ? `CmdOrCtrl+${i + 1}` : undefined)),
  );
});

it('keeps one set of entries and commands, for the accounts there are', () => {
  register(accounts('abcdefghij'), ['a']);
  register(accounts('ab'), ['a', 'b']);
  const [{ submenu }] = template as [Template[0]];
  expect(submenu.map(({ id, label }) => label ?? id)).toEqual([
    ...[
      'window-list-separator',
      'account-shortcuts-separator',
      'All Accounts',
      'a',
      'b',
      undefined,
    ],
  ]);
  for (const index of [0, 2, 3]) AppEnv.commands.dispatch(`window:select-account-${index}`);
  expect(focused.mock.calls).toEqual([[accounts('ab')], [accounts('b')]]);
});

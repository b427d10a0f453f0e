// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import { Folder } from '../../../src/flux/models/folder';
import { Label } from '../../../src/flux/models/label';
import { categoriesFor } from './category-selection';
import { PreferencesCategoryMapper } from './preferences-category-mapper';

/**
 * The mocks and the tests share this state. It has to be hoisted because vi.mock factories are
 * moved above the imports, where an ordinary constant would not exist yet.
 */
const { hub } = vi.hoisted(() => ({
  hub: {
    accounts: [] as object[],
    categories: [] as object[],
    queued: [] as any[],
    containerFolders: [] as string[],
    // Replaced by the listener that the component hands to CategoryStore; calling it plays a
    // change in the store.
    tell: () => {},
  },
}));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/flux/models/category')),
  ...(await import('../../../src/flux/models/folder')),
  ...(await import('../../../src/flux/models/label')),
  ...(await import('../../../src/flux/tasks/change-role-mapping-task')),
  ...(await import('../../../src/intl')),
  ...(await import('../../../src/utils/imap-utf7')),
  Utils: await import('../../../src/flux/models/utils'),
  AccountStore: { accounts: () => hub.accounts, containerFolderDefaultGetter: () => 'Mail' },
  CategoryStore: {
    // Reads hub on each call, so a test can swap the whole array and then call tell.
    categories: () => hub.categories,
    listen: (listener: () => void) => {
      hub.tell = listener;
      return () => {};
    },
  },
  Actions: {
    queueTask: (task: object) => hub.queued.push(task),
    updateContainerFolderDefault: (path: string) => hub.containerFolders.push(path),
  },
}));
vi.mock('quenby-component-kit', async () => ({
  ...(await import('../../../src/components/bolded-search-result')),
  ...(await import('../../../src/components/dropdown-menu')),
  ...(await import('../../../src/components/retina-img')),
  ...(await import('../../../src/components/use-stores')),
}));

const account = (id: string, provider: string) => ({
  ...{ id, provider, label: id },
  usesLabels: () => provider === 'gmail',
});
/**
 * The id includes the account, so equal paths in two accounts stay distinct.
 */
const folder = (accountId: string, path: string, role = '') =>
  new Folder({ id: `${accountId}-${path}`, accountId, path, role });

beforeEach(() => {
  // One plain account, one with labels, and one where no folder has a role yet.
  hub.accounts = [account('ann', 'imap'), account('bob', 'gmail'), account('new', 'imap')];
  hub.categories = [
    folder('ann', 'INBOX', 'inbox'),
    folder('ann', 'Entw&APw-rfe'),
    folder('bob', 'Trash', 'trash'),
    new Label({ id: 'l', accountId: 'bob', path: 'INBOX', role: 'inbox' }),
    folder('new', 'Notes'),
  ];
  // hub outlives the single test, so what was recorded has to be emptied.
  hub.queued = [];
  hub.containerFolders = [];
});
afterEach(removeRendered);

const sections = (container: Element) => [...container.querySelectorAll('.settings-section')];
const rows = (section: Element) =>
  [...section.querySelectorAll('.role')].map(row => row.textContent);

it('shows for each account which folder plays which role', () => {
  const { container } = render(<PreferencesCategoryMapper />);
  // The first section is the default container folder, hence slice(1). The account with labels has
  // no archive row, and the last one has no rows since none of its folders holds a role.
  expect(sections(container).slice(1).map(rows)).toEqual([
    [
      ...['Inbox:INBOX', 'Sent Mail:(None)', 'Drafts:(None)'],
      ...['Spam:(None)', 'Archive:(None)', 'Trash:(None)'],
    ],
    ['Inbox:INBOX', 'Sent Mail:(None)', 'Drafts:(None)', 'Spam:(None)', 'Trash:Trash'],
    [],
  ]);
});

it('hands over the chosen folder as the server names it, and offers labels only where they can serve', () => {
  const { container } = render(<PreferencesCategoryMapper />);
  const open = (section: number, row: number) => {
    const element = sections(container)[section]!.querySelectorAll('.role')[row]!;
    act(() => element.querySelector<HTMLElement>('.dropdown-menu-toggle')!.click());
    return [...element.querySelectorAll('.menu .item')];
  };
  // Row 2 is the drafts. INBOX is left out because it has the inbox role, which leaves one folder,
  // shown decoded.
  const items = open(1, 2);
  expect(items.map(item => item.textContent)).toEqual(['Entwürfe']);
  // Items react to mousedown, not to click, and the event has to bubble to reach React's listener
  // at the root.
  act(() => void items[0]!.dispatchEvent(new MouseEvent('mousedown', { bubbles: true })));
  expect(hub.queued).toHaveLength(1);
  expect(hub.queued[0]).toMatchObject({ role: 'drafts', path: 'Entw&APw-rfe', accountId: 'ann' });
  // The categories in hub have not changed, so the new text comes from the dropdown's own
  // selection.
  expect(rows(sections(container)[1]!)[2]).toBe('Drafts:Entwürfe');

  // The inbox may be a folder or a label, so both Trash and INBOX are offered. Row 3 is spam,
  // which takes folders only, and that leaves Trash.
  expect(open(2, 0)).toHaveLength(2);
  expect(open(2, 3)).toHaveLength(1);
});

it('keeps what is typed while folders change, and saves it once the field is left', () => {
  const { container } = render(<PreferencesCategoryMapper />);
  const field = container.querySelector('input')!;
  // React watches the value property of the element itself. Going through the prototype's setter
  // gets past that, so the input event counts as a change.
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;
  act(() => {
    field.focus();
    setValue.call(field, 'Mail/Work ');
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
  // A new array with one more folder makes the component render again in the middle of typing.
  hub.categories = [...hub.categories, folder('ann', 'More')];
  act(() => hub.tell());
  expect(field.value).toBe('Mail/Work ');
  expect(hub.containerFolders).toEqual([]);
  // Leaving the field is what saves, with the trailing space kept.
  act(() => field.blur());
  expect(hub.containerFolders).toEqual(['Mail/Work ']);
});

// The last case finds nothing, since "üro" is inside a word and not at its start.
it.each([
  ['', ['a/Büro', 'B', 'Z', 'ä']],
  ['bü', ['a/Büro']],
  ['üro', []],
])('finds by %j the folders %j', (searchValue, paths) => {
  const all = ['Z', '&AOQ-', 'B', 'a/B&APw-ro'].map(path => folder('ann', path));
  // Translates the encoded paths back, so the expected values can be written readably.
  const shown = { 'a/B&APw-ro': 'a/Büro', '&AOQ-': 'ä' } as Record<string, string>;
  expect(categoriesFor(all, searchValue).map(({ path }) => shown[path] ?? path)).toEqual(paths);
});

// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import type { MenuItem } from '../platform/context-menu';
import type { OutlineItem } from './outline-item';
import { OutlineView, type OutlineViewProps } from './outline-view';

const { popupTemplate } = vi.hoisted(() => ({ popupTemplate: vi.fn() }));
vi.mock('../platform/menu-bridge', () => ({ menuBridge: { popupTemplate } }));

/** What the tree has asked its owner for. */
const asked: string[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  asked.length = popupTemplate.mock.calls.length = 0;
});
afterEach(() => {
  removeRendered();
  vi.useRealTimers();
});

const noting =
  (name: string) =>
  ({ id }: OutlineItem, text?: unknown) =>
    void asked.push([name, id, typeof text === 'string' && text].filter(Boolean).join(' '));

/** "a(b c)" has two entries below it; "a+(b)" is open. */
function items(text: string, more: Partial<OutlineItem> = {}): OutlineItem[] {
  type Made = OutlineItem & { readonly children: OutlineItem[] };
  const made: Made[][] = [[]];
  for (const [token] of text.matchAll(/\w+\+?|[()]/g)) {
    if (token === '(') made.push(made.at(-1)!.at(-1)!.children as Made[]);
    else if (token === ')') made.pop();
    else {
      const id = token.replace('+', '');
      const item = { id, name: id, children: [], collapsed: !token.includes('+') };
      made.at(-1)!.push({
        ...{ ...item, onSelect: noting('select'), onCollapseToggled: noting('toggle') },
        ...more,
      } as Made);
    }
  }
  return made[0]!;
}

const tree = (text: string, more: Partial<OutlineViewProps> = {}, item = {}) => (
  <OutlineView title="Folders" items={items(text, item)} {...more} />
);
const row = (id: string) => document.getElementById(id)!;
const treeItem = (id: string) => row(id).closest<HTMLElement>('[role="treeitem"]')!;
const field = () => document.querySelector('input');

function press(key: string, target: Element = document.activeElement!) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
  act(() => void target.dispatchEvent(event));
}

function fire(type: string, target: Element, more: object = {}) {
  const event = Object.assign(new Event(type, { bubbles: true, cancelable: true }), more);
  act(() => void target.dispatchEvent(event));
  return event;
}

it.each([
  ['a b c', 'Down Down Down Up', 'b', []],
  ['a(b) c', 'Down', 'c', []], // what is closed is passed over
  ['a+(b) c', 'Right Down End Home', 'a', []],
  ['a+(b+(c)) d', 'Down Down Left', 'b', []],
  ['a(b)', 'Right', 'a', ['toggle a']],
  ['a+(b)', 'Left', 'a', ['toggle a']],
  ['a b', 'Right Left Enter', 'a', ['select a']],
])('in "%s" leads by %s to %s', (text, keys, id, wanted) => {
  render(tree(text));
  expect(treeItem('a').tabIndex).toBe(0);
  treeItem('a').focus();
  for (const key of keys.split(' ')) press(key.replace(/^(Up|Down|Left|Right)$/, 'Arrow$1'));
  expect([document.activeElement, asked]).toEqual([treeItem(id), wanted]);
  expect([...document.querySelectorAll('[tabindex="0"]')]).toEqual([treeItem(id)]);
});

it('leaves the arrow keys to what a clicked entry shows', () => {
  render(tree('a b'));
  treeItem('b').focus();
  fire('click', row('b'), { detail: 1 });
  expect([document.activeElement, asked]).toEqual([document.body, ['select b']]);
});

it('renames an entry only when the person means it', () => {
  render(tree('a', {}, { onEdited: noting('rename') }));
  const type = (text: string) => {
    fire('dblclick', row('a'));
    expect(document.activeElement).toBe(field());
    field()!.value = text;
  };
  type('b');
  press('Escape');
  type('c');
  act(() => field()!.blur());
  expect([asked, field()]).toEqual([[], null]);
  type('d');
  press('ArrowDown');
  press('Enter');
  expect([asked, field()]).toEqual([['rename a d'], null]);
});

it('offers in a menu what the entry can do', () => {
  const able = {
    contextMenuLabel: 'Folder',
    onEdited: noting('rename'),
    onDelete: noting('delete'),
  };
  const text = 'a+(b)';
  const { draw } = render(tree(text, {}, { ...able, onCreateChild: noting('create') }));
  const menu = () => popupTemplate.mock.lastCall![0] as MenuItem[];
  fire('contextmenu', row('b'));
  expect(menu().map(({ label }) => label)).toEqual([
    ...['Rename Folder', 'Delete Folder', 'New Subfolder...'],
  ]);
  act(() => void menu()[1]!.click!());
  expect(asked).toEqual(['delete b']);

  // Also in an entry that is closed and has nothing below it yet.
  act(() => void menu()[2]!.click!());
  expect([field()!.placeholder, treeItem('b').getAttribute('aria-expanded')]).toEqual([
    ...['Subfolder name', 'true'],
  ]);
  press('Enter');
  expect([asked, field()]).toEqual([['delete b', 'toggle b'], null]);

  // An entry that can do nothing leaves the gesture to the one around it.
  const [outer] = items('a', able);
  const children = items('b');
  draw(<OutlineView items={[{ ...outer!, collapsed: false, children }]} />);
  fire('contextmenu', row('b'));
  act(() => void menu()[1]!.click!());
  expect(asked.at(-1)).toBe('delete a');
});

it('takes drops, and opens what is closed below a drag that rests', () => {
  const shouldAcceptDrop = ({ id }: OutlineItem) => id !== 'c';
  const onCollapseToggled = () => void asked.push('open section');
  const item = { shouldAcceptDrop, onDrop: noting('drop') };
  const { draw } = render(tree('a(b) c(d)', {}, item));
  const dataTransfer = { effectAllowed: 'move', dropEffect: 'none' };
  const isDropping = (id: string) => row(id).parentElement!.classList.contains('dropping');

  expect(fire('dragover', row('a'), { dataTransfer }).defaultPrevented).toBe(true);
  expect(dataTransfer.dropEffect).toBe('move');
  fire('dragenter', row('a'));
  // The drag enters the name before it leaves the row.
  fire('dragenter', row('a').querySelector('.name')!);
  fire('dragleave', row('a'));
  fire('dragenter', row('c'));
  expect([isDropping('a'), isDropping('c')]).toEqual([true, false]);
  act(() => void vi.advanceTimersByTime(649));
  expect(asked).toEqual([]);
  act(() => void vi.advanceTimersByTime(1));
  fire('drop', row('a'));
  fire('drop', row('c'));
  expect([asked, isDropping('a')]).toEqual([['toggle a', 'drop a'], false]);

  draw(tree('a', { collapsed: true, onCollapseToggled }));
  fire('dragenter', document.querySelector('.heading')!);
  act(() => void vi.advanceTimersByTime(2000));
  expect([asked.at(-1), document.querySelector('[role="tree"]')]).toEqual(['open section', null]);
});

it('forgets a drag that ended without a word', () => {
  render(tree('a', {}, { shouldAcceptDrop: () => true }));
  const isDropping = () => row('a').parentElement!.classList.contains('dropping');
  for (const _drag of ['first', 'next']) {
    fire('dragenter', row('a'));
    fire('dragenter', row('a').querySelector('.name')!);
    expect(isDropping()).toBe(true);
    fire('pointermove', document.body);
    expect(isDropping()).toBe(false);
  }
});

it('adds entries from its heading', () => {
  const onItemCreated = (name: string) => void asked.push(`add ${name}`);
  render(tree('a', { onItemCreated }));
  const button = document.querySelector<HTMLElement>('.add-item-button')!;
  act(() => button.click());
  act(() => button.click());
  expect(field()).toBeNull();
  button.focus();
  press('Enter', button);
  field()!.value = 'New';
  press('Enter');
  expect([asked, field()]).toEqual([['add New'], null]);
  expect(document.activeElement).toBe(button);
});

it('draws nothing again for new callbacks, but calls the new ones', () => {
  const first = vi.fn();
  const second = vi.fn();
  const { draw } = render(tree('a', { onItemCreated: first }, { count: 0 }));
  const { outerHTML } = document.querySelector('.outline-view')!;
  expect(outerHTML).not.toContain('item-count-box');
  draw(tree('a', { onItemCreated: second }, { count: 0 }));
  act(() => document.querySelector<HTMLElement>('.add-item-button')!.click());
  press('Enter', field()!);
  expect([first, second].map(({ mock }) => mock.calls)).toEqual([[], [['']]]);
});

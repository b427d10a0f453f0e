// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { CommandRegistry } from '../registries/command-registry';
import { EditableList, type EditableListProps } from './editable-list';

/**
 * Gives every row a known place, on which the pixel numbers of the drag tests rest.
 */
const ROW_HEIGHT = 20;

/** What the list has asked its owner for. */
let asked: string[];
/**
 * Records a call as one line: a deletion of the first entry becomes 'delete a 0'.
 */
const noting =
  (name: string) =>
  (...args: unknown[]) =>
    void asked.push([name, ...args].join(' '));

// The command registry is new for each test, so no listener outlives the test that added it. The
// observer does nothing, since jsdom has no layout to watch.
beforeEach(() => {
  asked = [];
  vi.stubGlobal('AppEnv', { commands: new CommandRegistry() });
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  );
});
afterEach(removeRendered);

/**
 * One word is one entry, and an empty string gives an empty list. Whatever is in `more` replaces
 * the noting handlers, also with undefined.
 */
const list = (items: string, more: Partial<EditableListProps> = {}) => (
  <EditableList
    items={items.split(' ').filter(Boolean)}
    onItemCreated={noting('create')}
    onItemEdited={noting('edit')}
    onDeleteItem={noting('delete')}
    onReorderItem={noting('move')}
    {...more}
  />
);
const root = () => document.querySelector<HTMLElement>('.umbrine-editable-list')!;
const row = (index: number) => document.querySelector<HTMLElement>(`[data-item-idx="${index}"]`)!;
const selected = () => document.querySelector('.selected')?.textContent;
const field = () => document.querySelector('input');
const button = (name: string) => document.querySelector<HTMLElement>(`[aria-label="${name}"]`)!;

/**
 * A plain Event has no read-only key, clientY or dataTransfer, so these can simply be assigned.
 * The event is returned so that a test can see whether its default was prevented.
 */
function fire(type: string, target: Element, more: object = {}) {
  const event = Object.assign(new Event(type, { bubbles: true, cancelable: true }), more);
  act(() => void target.dispatchEvent(event));
  return event;
}
const press = (key: string) => fire('keydown', field()!, { key });
const dispatch = (command: string) =>
  act(() => void root().dispatchEvent(new CustomEvent(command, { bubbles: true })));

// With nothing selected, a step back is clamped from -2 to 0. Five steps forward from there stop
// at the last of three entries.
it('selects by keyboard, from the first entry on', () => {
  render(list('a b c'));
  dispatch('core:previous-item');
  expect(selected()).toBe('a');
  // Screen readers read the entry, though the list has the focus.
  const active = () => document.getElementById(root().getAttribute('aria-activedescendant')!);
  expect(active()).toBe(row(0));
  for (let i = 0; i < 5; i++) dispatch('core:next-item');
  expect(selected()).toBe('c');
});

it('moves and edits the selected entry by key', () => {
  render(list('a b'));
  act(() => row(1).click());
  // The second entry is the last, so ArrowDown asks for nothing and only ArrowUp is noted.
  for (const key of ['ArrowDown', 'ArrowUp']) fire('keydown', root(), { key, altKey: true });
  expect(asked).toEqual(['move b 1 0']);
  fire('keydown', root(), { key: 'Enter' });
  expect(field()!.defaultValue).toBe('b');
});

it('leaves the selection to its owner who wants it', () => {
  const onSelectItem = noting('select');
  const { draw } = render(list('a b', { onSelectItem, selected: 'b' }));
  act(() => row(0).click());
  // The owner hears of the click, but the old entry stays selected until the owner passes another.
  expect([selected(), asked]).toEqual(['b', ['select a 0']]);
  // A selection that is not among the entries counts as none, so Delete asks for nothing and the
  // one note is that of the click.
  draw(list('a b', { onSelectItem, selected: 'gone' }));
  fire('click', button('Delete'));
  expect([selected(), asked.length]).toEqual([undefined, 1]);
});

it.each([
  [0, 'delete a 0', 'b'],
  [2, 'delete c 2', 'b'],
])('selects the entry beside number %i when that is deleted', (index, wanted, next) => {
  // The owner here removes nothing, so the outcome shows just which neighbour is chosen: the next
  // one for the first entry, otherwise the one before.
  render(list('a b c'));
  act(() => row(index).click());
  fire('click', button('Delete'));
  expect([asked, selected()]).toEqual([[wanted], next]);
});

it('edits what is shown as text', () => {
  render(list('a b'));
  fire('dblclick', row(1));
  field()!.value = 'c';
  press('Escape');
  expect([asked, document.activeElement]).toEqual([[], root()]);
  // The field is made anew with the entry's name, so the 'c' typed before Escape is gone. Leaving
  // it commits even an unchanged name.
  fire('dblclick', row(1));
  act(() => field()!.blur());
  expect(asked).toEqual(['edit b b 1']);

  removeRendered();
  // Content that is an element gives no text to edit, and there is no itemName to stand in for it.
  render(list('a', { itemContent: item => <b>{item}</b> }));
  fire('dblclick', row(0));
  expect(field()).toBeNull();
});

it('asks for the name of a new entry, or its owner for the entry', () => {
  const { draw } = render(list('a', { createInputProps: { placeholder: 'Name' } }));
  fire('click', button('Add'));
  expect(field()!.placeholder).toBe('Name');
  // An empty name closes the field without asking for an entry, which is why a single 'create b'
  // is noted in the end.
  press('Enter');
  fire('click', button('Add'));
  field()!.value = 'b';
  press('Enter');
  expect([asked, field()]).toEqual([['create b'], null]);
  draw(list('a', { onCreateItem: noting('make') }));
  fire('click', button('Add'));
  expect([asked.at(-1), field()]).toEqual(['make', null]);
});

it('asks for the name of an entry that its owner has made, once that is selected', () => {
  const made = { onCreateItem: noting('make'), onSelectItem: noting('select'), selected: 'a' };
  const { draw } = render(list('a', made));
  fire('click', button('Add'));
  // The new entry is there, but 'a' is still selected, so the list goes on waiting.
  draw(list('Untitled a', made));
  expect(field()).toBeNull();
  draw(list('Untitled a', { ...made, selected: 'Untitled' }));
  const { value, selectionStart, selectionEnd } = field()!;
  // What is typed takes its place.
  expect([value, selectionStart, selectionEnd]).toEqual(['Untitled', 0, 8]);
  press('Escape');
  // The wait ended when the field opened, so another change of selection does not open it again.
  draw(list('Untitled a', made));
  expect(field()).toBeNull();
});

it('leaves the selection alone until the owner has asked whether to delete', async () => {
  const answers = [false, true];
  render(list('a b', { onDeleteItem: async () => answers.shift()! }));
  act(() => row(0).click());
  // The asynchronous act lets the owner's answer settle before the selection is looked at.
  const pressDelete = () => act(async () => void fire('click', button('Delete')));
  await pressDelete();
  expect(selected()).toBe('a');
  await pressDelete();
  expect(selected()).toBe('b');
});

describe('a drag', () => {
  // Stands in for the browser's DataTransfer, which also puts types in lower case and gives an
  // empty string for data it does not have.
  const transfer = () => {
    const data = new Map<string, string>();
    return {
      setData: (type: string, value: string) => data.set(type.toLowerCase(), value),
      getData: (type: string) => data.get(type) ?? '',
      get types() {
        return [...data.keys()];
      },
    };
  };
  // Without layout all rows would measure zero, so each gets its rectangle before the drag starts.
  const begin = (index: number) => {
    document.querySelectorAll('.list-item').forEach((element, i) => {
      const rect = { top: i * ROW_HEIGHT, height: ROW_HEIGHT } as DOMRect;
      element.getBoundingClientRect = () => rect;
    });
    const dataTransfer = transfer();
    fire('dragstart', row(index), { dataTransfer });
    return dataTransfer;
  };
  const marker = () => document.querySelector('.insertion-point');

  // Rows are 20 pixels high.
  it.each([
    [65, 'move b 1 2'],
    [25, undefined],
    [35, 'move b 1 1'],
    [200, 'move b 1 3'],
    [2, 'move b 1 0'],
  ])('of the second entry to %i pixels asks for %j', (clientY, wanted) => {
    // The middles of the rows are at 10, 30, 50 and 70. At 65 the place is before row 3, which is
    // 2 once the entry has left row 1. At 25 it is before row 1, the entry's own place, so nothing
    // is asked. At 200 it is after the last row, 4, which becomes 3.
    render(list('a b c d'));
    const dataTransfer = begin(1);
    fire('dragover', row(0), { dataTransfer, clientY });
    expect(marker()).not.toBeNull();
    fire('drop', row(0), { dataTransfer });
    expect([asked, marker()]).toEqual([wanted ? [wanted] : [], null]);
  });

  it('belongs to its list', () => {
    render(list('a b'));
    const dataTransfer = begin(1);
    removeRendered();
    // Equal entries, but a new list with its own id, so the drag begun in the former one finds no
    // place here.
    render(list('a b'));
    fire('dragover', row(0), { dataTransfer, clientY: 2 });
    fire('drop', row(0), { dataTransfer });
    expect([asked, marker()]).toEqual([[], null]);

    removeRendered();
    render(list('a', { onReorderItem: undefined }));
    // Without a handler for reordering, a row cannot be dragged at all.
    expect(fire('dragstart', row(0), { dataTransfer }).defaultPrevented).toBe(true);
  });
});

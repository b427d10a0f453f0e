// @vitest-environment jsdom
import { act, createRef } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { ButtonDropdown } from './button-dropdown';
import { DropdownMenu } from './dropdown-menu';
import { Menu, type MenuProps } from './menu';
import { MultiselectDropdown } from './multiselect-dropdown';

/**
 * Shared by the whole file: `choose` pushes into this one array, so it is emptied in place between
 * tests rather than replaced.
 */
const chosen: string[] = [];
const choose = (item: string) => void chosen.push(item);

beforeEach(() => void chosen.splice(0));
afterEach(removeRendered);

/** A text with dashes is a line between items. */
const itemContent = (item: string) => (item.startsWith('-') ? <Menu.Item divider /> : item);
/**
 * Splits the text at spaces, and the filter makes `''` an empty list instead of one with an empty
 * item. Each call builds a new array, so each draw with it counts as a changed list for the menu.
 * What is in `more` comes last and can replace `items` too.
 */
const menuOf = (items: string, more: Partial<MenuProps<string>> = {}) => (
  <Menu
    items={items.split(' ').filter(Boolean)}
    itemKey={item => item}
    itemContent={itemContent}
    onSelect={choose}
    {...more}
  />
);

const menu = () => document.querySelector('.menu')!;
const selected = () => document.querySelector('.item.selected')?.textContent;

/**
 * The event bubbles so that React's listener at the root receives it, and is cancelable so that
 * callers can read `defaultPrevented` from the result. The default target is looked up at each
 * call, after earlier keys have drawn anew.
 */
function press(key: string, target: Element = menu(), more: KeyboardEventInit = {}) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more });
  act(() => void target.dispatchEvent(event));
  return event;
}

function mouse(type: string, element: Element | null) {
  const event = new MouseEvent(type, { bubbles: true, cancelable: true });
  act(() => void element!.dispatchEvent(event));
  return event;
}

describe('the keyboard in a menu', () => {
  // Moves stop at the ends: three times Down in "a b c" goes 0, 1, 2 and stays at 2. A line is
  // stepped over, so in "a - b" Down goes from 0 to 2. In "- a" Up finds only the line at 0, and
  // the index is held there: no row has the class `selected`, and Enter chooses nothing.
  it.each([
    ['a b c', 'Down Down Down', 'c'],
    ['a b c', 'Up', 'a'],
    ['a - b', 'Down', 'b'],
    ['a - b', 'Down Up', 'a'],
    ['a - b', 'Down Down', 'b'],
    ['- a', 'Down Up', undefined], // only the line is above
    ['a b', 'Tab Tab Shift+Tab', 'a'],
  ])('in "%s" leads by %s to %s', (items, keys, item) => {
    render(menuOf(items));
    // "Shift+Tab" becomes the key Tab with `shiftKey` set, and "Down" becomes "ArrowDown".
    for (const key of keys.split(' ')) {
      const name = key.replace('Shift+', '').replace(/^(Up|Down)$/, 'Arrow$1');
      press(name, menu(), { shiftKey: key.startsWith('Shift') });
    }
    expect(selected()).toBe(item);
    press('Enter');
    expect(chosen).toEqual(item ? [item] : []);
  });

  // The handler around the menu counts the keys that get past it. Typing stays inside, also a
  // character made with AltGr, which reports Ctrl as well. With an empty list the same letter goes
  // through, as the menu then handles no keys.
  it('is its own, also for a search field above the items', () => {
    const outside = vi.fn();
    const field = <input />;
    const { draw } = render(
      <div onKeyDown={outside}>{menuOf('a', { headerComponents: field })}</div>,
    );
    press('x', document.querySelector('input')!);
    press('@', document.querySelector('input')!, { ctrlKey: true, modifierAltGraph: true });
    expect(outside).not.toHaveBeenCalled();
    // It closes the window.
    press('w', document.querySelector('input')!, { ctrlKey: true });
    expect(outside).toHaveBeenCalledOnce();
    outside.mockClear();
    // The Enter that ends the composing of a word chooses nothing.
    press('Enter', document.querySelector('input')!, { isComposing: true });
    expect(chosen).toEqual([]);
    draw(<div onKeyDown={outside}>{menuOf('', { headerComponents: field })}</div>);
    press('x', document.querySelector('input')!);
    expect(outside).toHaveBeenCalledOnce();
  });

  it('leads on from an item where that is possible', () => {
    const onExpand = vi.fn();
    render(menuOf('a b', { onExpand }));
    // Without `onExpand` Tab would move to "b". Here both keys hand over "a", and the selection
    // stays.
    expect(press('Tab').defaultPrevented).toBe(true);
    press('ArrowRight');
    expect([onExpand.mock.calls, selected()]).toEqual([[['a'], ['a']], 'a']);
  });
});

describe('a changed list', () => {
  // The selection follows its key: "c" moves from index 2 to 2 in "x y c a". If the key is gone,
  // the index stays while it fits, so 1 gives "y" in "x y z". Index 2 is beyond the end of "x y",
  // so the default, 0, gives "x".
  it.each([
    ['a b c', 'c', 'x y c a', 'c'],
    ['a b c', 'c', 'x y', 'x'],
    ['a b c', 'b', 'x y z', 'y'],
  ])('of "%s" with %s selected becomes "%s" with %s', (items, item, next, expected) => {
    const { draw } = render(menuOf(items));
    // Ends only if the item is in the list, since the last arrow press keeps repeating the last
    // item.
    while (selected() !== item) press('ArrowDown');
    draw(menuOf(next));
    expect(selected()).toBe(expected);
  });

  it('selects again after the selection was taken away', () => {
    vi.useFakeTimers();
    const ref = createRef<Menu>();
    // Kept in a constant, so that the draw after clearing sees the same array. A new array would
    // bring the default selection back at once, which is what the later draw with "a b" shows.
    const items = ['a', 'b'];
    const { draw } = render(menuOf('', { items, ref } as object));
    act(() => {
      // The clearing waits for a timer, so the timers have to run within the same `act`.
      ref.current!.clearSelection();
      vi.runAllTimers();
    });
    expect([selected(), ref.current!.getSelectedItem()]).toEqual([undefined, undefined]);
    draw(menuOf('a b'));
    expect(selected()).toBe('a');
    vi.useRealTimers();
  });

  it('is told to screen readers by its field', () => {
    const onActiveDescendantChange = vi.fn();
    const more = { listboxId: 'list', onActiveDescendantChange };
    const { draw } = render(menuOf('7 8', more));
    press('ArrowDown');
    expect(document.querySelector('#list #list-option-8')!.getAttribute('role')).toBe('option');
    // Key "8" is gone and its index 1 is beyond the end, so the default of -1 applies and the
    // field is told `undefined`.
    draw(menuOf('7', { ...more, defaultSelectedIndex: -1 }));
    expect(onActiveDescendantChange.mock.calls).toEqual([['list-option-8'], [undefined]]);
  });

  it('is told to screen readers by whatever has the focus in the menu', () => {
    const field = <input />;
    const { draw } = render(menuOf('7 8', { headerComponents: field }));
    const input = document.querySelector('input')!;
    // Goes from the attribute to the element it names, so an id that no row has would fail the
    // test as well.
    const active = () =>
      document.getElementById(input.getAttribute('aria-activedescendant')!)?.textContent;
    act(() => input.focus());
    expect(active()).toBe('7');
    press('ArrowDown', input);
    expect(active()).toBe('8');
    draw(menuOf('', { headerComponents: field }));
    expect(active()).toBeUndefined();
  });
});

it('chooses by pointer and leaves the focus alone', () => {
  render(menuOf('a b'));
  // One press does it all: the row is selected and chosen on mousedown, without waiting for the
  // click, and the prevented default keeps the focus from moving.
  const event = mouse('mousedown', document.querySelectorAll('.item')[1]!);
  expect([event.defaultPrevented, selected(), chosen]).toEqual([true, 'b', ['b']]);
});

it('shows what was chosen from a dropdown, and closes it when the person turns away', () => {
  const props = { items: ['a', 'b'], itemKey: (item: string) => item, itemContent };
  const dropdown = (initial: string) => (
    <DropdownMenu
      {...props}
      intitialSelectionItem={initial}
      headerComponents={<input />}
      onSelect={choose}
    />
  );
  const { container, draw } = render(dropdown('a'));
  const toggle = container.querySelector<HTMLElement>('.dropdown-menu-toggle')!;
  act(() => toggle.click());
  expect(document.activeElement!.tagName).toBe('INPUT');
  mouse('mousedown', container.querySelectorAll('.item')[1]!);
  expect([toggle.textContent, chosen, container.querySelector('.menu')]).toEqual([
    'b',
    ['b'],
    null,
  ]);

  act(() => toggle.click());
  // Focus that moves to another part of the open dropdown must not close it. Only the blur below,
  // which leaves it with no new target, does.
  act(() => container.querySelector<HTMLElement>('.menu')!.focus());
  expect(container.querySelector('.menu')).not.toBeNull();
  act(() => (document.activeElement as HTMLElement).blur());
  expect(container.querySelector('.menu')).toBeNull();
  draw(dropdown('b'));
  draw(dropdown('a'));
  // The property went from "a" to "b" and back, so the last draw brings a changed value, which
  // replaces the "b" that had been chosen by hand.
  expect(toggle.textContent).toBe('a');
});

it('opens the panel of a button where there is room', () => {
  const primaryClick = vi.fn();
  const { container } = render(
    <ButtonDropdown
      primaryItem="Send"
      primaryClick={primaryClick}
      closeOnMenuClick
      menu={menuOf('a')}
    />,
  );
  const root = container.querySelector('.button-dropdown')!;
  // jsdom computes no layout, so the position of the button is put in by hand. The class is read
  // before the press on the item, because that press closes the panel and lets the next call open
  // it again.
  const openAt = (bottom: number) => {
    root.getBoundingClientRect = () => ({ bottom }) as DOMRect;
    press('Enter', container.querySelector('.secondary-picker')!);
    const { className } = root;
    mouse('mousedown', container.querySelector('.item'));
    return className;
  };
  // With 250 pixels left below the button the panel opens downwards, with 150 upwards.
  expect(openAt(window.innerHeight - 250)).toBe('button-dropdown open open-down bordered');
  expect(openAt(window.innerHeight - 150)).toBe('button-dropdown open open-up bordered');
  expect([root.className, chosen]).toEqual(['button-dropdown bordered', ['a', 'a']]);
  press(' ', container.querySelector('.primary-item')!);
  expect(primaryClick).toHaveBeenCalledOnce();
});

it.each([
  [
    '.dropdown-menu-toggle',
    <DropdownMenu
      items={['a', 'b']}
      itemKey={item => item}
      itemContent={itemContent}
      onSelect={choose}
    />,
  ],
  [
    '.secondary-picker',
    <ButtonDropdown primaryClick={() => {}} closeOnMenuClick menu={menuOf('a b')} />,
  ],
  ['.only-item', <ButtonDropdown closeOnMenuClick menu={menuOf('a b')} />],
])('takes the keys into the list of %s, and gives them back', async (opener, dropdown) => {
  const outside = vi.fn();
  const { container } = render(<div onKeyDown={outside}>{dropdown}</div>);
  const button = container.querySelector(opener)!;
  press('Enter', button);
  // Sent to whatever has the focus, not to the menu by name, so the test fails if opening does not
  // bring the focus into the list.
  press('ArrowDown', document.activeElement!);
  press('Enter', document.activeElement!);
  // Lets a timer turn pass before the focus is checked.
  await act(() => new Promise(resolve => setTimeout(resolve)));
  expect([menu(), chosen, document.activeElement]).toEqual([null, ['b'], button]);

  press('Enter', button);
  press('Escape', document.activeElement!);
  expect([menu(), document.activeElement]).toEqual([null, button]);
  expect(outside).not.toHaveBeenCalled(); // the sheet below would close
});

it('stays open while items are ticked', () => {
  const { container } = render(
    <MultiselectDropdown
      items={['a', 'b']}
      itemKey={item => item}
      itemContent={item => item}
      itemChecked={item => item === 'b'}
      onToggleItem={choose}
    />,
  );
  act(() => container.querySelector<HTMLElement>('.only-item')!.click());
  // The rows are looked up once. Their keys stay the same, so the element of "b" is still the
  // current one after the later draws.
  const [first, second] = container.querySelectorAll('.item');
  mouse('mousedown', first!);
  // Goes to the menu that is looked up anew, and so would fail had the first tick closed it.
  press('ArrowDown');
  press('Enter');
  expect([chosen, second!.className]).toEqual([['a', 'b'], 'item selected checked']);
});

/*
 * Checks menu merging on one Thread menu that is rebuilt before each test. Menus are given as
 * '&Thread' and looked up as 'Thread', which match only where isMac() is false.
 */
import { beforeEach, expect, it } from 'vitest';
import type { MenuItem } from '../menus/menu-item';
import { forEachMenuItem, merge, unmerge } from './menu-helpers';

const separator: MenuItem = { type: 'separator' };
const reply: MenuItem = { label: 'Reply', command: 'core:reply' };
const snooze: MenuItem = { label: 'Snooze', command: 'core:snooze-item' };

let menu: MenuItem[];
beforeEach(() => {
  menu = [];
  merge(menu, { label: '&Thread', submenu: [reply, separator] });
});

it('adds items to the menu of the same label, and takes only them away again', () => {
  const added = { label: 'Thread', submenu: [separator, snooze] };
  // The menu already ends in a separator, so the added one is dropped and only Snooze is new.
  merge(menu, added);
  expect(menu).toEqual([{ label: '&Thread', submenu: [reply, separator, snooze] }]);
  unmerge(menu, added);
  expect(menu).toEqual([{ label: '&Thread', submenu: [reply, separator] }]);
  unmerge(menu, { label: 'Thread', submenu: [reply] });
  expect(menu[0]!.submenu).toEqual([separator]);
});

it.each([
  [undefined, 'theirs'],
  [5, 'theirs'],
  [1, 'core:snooze-item'],
  [0, 'core:snooze-item'],
])('replaces an item of the same label when it says no less (%j)', (specificity, command) => {
  // Snooze stands at 5 when the second merge comes: no number counts as Infinity and replaces it,
  // 5 ties and replaces it, 1 is too low, and 0 never replaces.
  merge(menu, { label: 'Thread', submenu: [snooze] }, 5);
  merge(menu, { label: 'Thread', submenu: [{ ...snooze, command: 'theirs' }] }, specificity);
  expect(menu[0]!.submenu!.at(-1)!.command).toBe(command);
});

it('visits what is inside before what is around it', () => {
  const visited: unknown[] = [];
  forEachMenuItem(menu, ({ label, type }) => visited.push(label ?? type));
  expect(visited).toEqual(['Reply', 'separator', '&Thread']);
});

import type { MenuItem } from '../menus/menu-item';
import { isMac } from './platform/current-platform';

/**
 * How much an item has to say: a later one of the same label takes its place only when it has no
 * less. Kept beside the items, since these travel to the main process.
 */
const specificities = new WeakMap<MenuItem, number>();

/** Adds a copy of the item to the menu, or of its children to the menu that is there already. */
export function merge(menu: MenuItem[], item: MenuItem, specificity = Infinity): void {
  const added = cloneMenuItem(item);
  if (specificity) specificities.set(added, specificity);
  const index = findMatchingItemIndex(menu, added);
  if (index === -1) {
    const isSecondSeparator = added.type === 'separator' && menu.at(-1)?.type === 'separator';
    if (!isSecondSeparator) menu.push(added);
    return;
  }
  const present = menu[index]!;
  if (added.submenu) {
    for (const child of added.submenu) merge(present.submenu!, child, specificity);
  } else if (specificity && specificity >= (specificities.get(present) ?? -Infinity)) {
    menu[index] = added;
  }
}

/** Takes the item's children away, and the item itself when nothing is left in it. */
export function unmerge(menu: MenuItem[], item: MenuItem): void {
  const index = findMatchingItemIndex(menu, item);
  if (index === -1) return;
  const present = menu[index]!;
  for (const child of item.submenu ?? []) unmerge(present.submenu!, child);
  if (present.isOptional || !present.submenu?.length) menu.splice(index, 1);
}

export function findMatchingItemIndex(menu: readonly MenuItem[], item: MenuItem): number {
  if (item.type === 'separator') return -1;
  return menu.findIndex(
    other =>
      normalizeLabel(other.label) === normalizeLabel(item.label) &&
      Boolean(other.submenu) === Boolean(item.submenu),
  );
}

/** Without the mark of its access key, which only some systems have. */
export function normalizeLabel(label: string | undefined): string | undefined {
  return isMac() ? label : label?.replaceAll('&', '');
}

export function cloneMenuItem(item: MenuItem): MenuItem {
  return item.submenu ? { ...item, submenu: item.submenu.map(cloneMenuItem) } : { ...item };
}

/** Visits every item after its children. Gives what the callback says of the outermost ones. */
export function forEachMenuItem<Result>(
  menu: readonly MenuItem[],
  callback: (item: MenuItem) => Result,
): Result[] {
  return menu.map(item => {
    if (item.submenu) forEachMenuItem(item.submenu, callback);
    return callback(item);
  });
}

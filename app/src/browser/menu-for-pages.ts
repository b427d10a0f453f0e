import type { HostWindow } from '../../../host/contract';
import type { MenuItem } from '../../menus/menu-item';
import type { Application } from './application';
import type { BuiltMenuItem } from './application-menu';
import { handleFromQuenbyWindows, onFromQuenbyWindows } from './trusted-ipc';

/** An item as a page draws it. Choosing it sends its number back. */
export interface DrawnMenuItem extends MenuItem {
  readonly number: number;
  submenu?: DrawnMenuItem[];
}

/**
 * Lets pages draw the application's menu: `application-menu:items` gives it, and
 * `application-menu:choose` acts.
 */
export function offerMenu({ host, applicationMenu }: Application) {
  // The menu is often rebuilt while somebody still looks at it.
  const shown = new WeakMap<HostWindow, BuiltMenuItem[]>();

  handleFromQuenbyWindows(host, 'application-menu:items', window => {
    const items: BuiltMenuItem[] = [];
    const drawn = (item: BuiltMenuItem): DrawnMenuItem => {
      const { click: _click, metadata: _metadata, args: _args, submenu, ...looks } = item;
      const number = items.push(item) - 1;
      return { ...looks, number, ...(submenu && { submenu: submenu.map(drawn) }) };
    };
    const menu = applicationMenu.menu.map(drawn);
    shown.set(window, items);
    return menu;
  });
  onFromQuenbyWindows(host, 'application-menu:choose', (window, number: number) =>
    shown.get(window)?.[number]?.click?.(),
  );
}

import type { HostWindow } from '../../../host/contract';
import type { NumberedMenuItem } from '../platform/application-requests';
import type { Application } from './application';
import type { BuiltMenuItem } from './application-menu';
import { ClientPages } from './client-pages';

/** Lets pages show the application's menu, and does what is chosen there. */
export function offerMenu({ host, applicationMenu }: Application) {
  const pages = new ClientPages(host);
  // The menu is often rebuilt while somebody still looks at it.
  const shown = new WeakMap<HostWindow, BuiltMenuItem[]>();

  pages.answerNow('application-menu:items', window => {
    const items: BuiltMenuItem[] = [];
    const numbered = (item: BuiltMenuItem): NumberedMenuItem => {
      const { click: _click, metadata: _metadata, args: _args, submenu, ...looks } = item;
      const number = items.push(item) - 1;
      return { ...looks, number, ...(submenu && { submenu: submenu.map(numbered) }) };
    };
    const menu = applicationMenu.menu.map(numbered);
    shown.set(window, items);
    return menu;
  });
  pages.hear('application-menu:choose', (window, number) => {
    shown.get(window)?.[number]?.click?.();
  });
}

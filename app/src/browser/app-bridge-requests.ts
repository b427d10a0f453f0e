import type { DesktopHost, HostWindow } from '../../../host/contract';
import type { NumberedMenuItem } from '../platform/application-requests';
import type { BuiltMenuItem } from './application-menu';
import { ClientPages } from './client-pages';

interface ApplicationForPages {
  readonly applicationMenu: { readonly menu: readonly BuiltMenuItem[] };
  openUrl(url: string): void;
}

/** What pages may ask of the program as a whole. */
export function answerAppBridge(host: DesktopHost, application: ApplicationForPages): void {
  const pages = new ClientPages(host);
  pages.hear('application:open-url', (_window, url) => application.openUrl(url));
  pages.hear('application:relaunch', () => host.relaunch());

  // A page shows the menu without its actions, and the menu may be built anew meanwhile.
  const shown = new WeakMap<HostWindow, BuiltMenuItem[]>();
  pages.answer('menu:read', window => {
    const items: BuiltMenuItem[] = [];
    shown.set(window, items);
    return numbered(application.applicationMenu.menu, items);
  });
  pages.hear('menu:choose', (window, number) => shown.get(window)?.[number]?.click?.());
}

/** @param all gets every item at the place that its number names */
function numbered(menu: readonly BuiltMenuItem[], all: BuiltMenuItem[]): NumberedMenuItem[] {
  return menu.map(item => {
    const number = all.push(item) - 1;
    const { label, type, role, enabled, visible, checked, accelerator, submenu } = item;
    return {
      ...{ number, label, type, role, enabled, visible, checked, accelerator },
      ...(submenu && { submenu: numbered(submenu, all) }),
    };
  });
}

import type { MenuItem } from './menu-item';

/** The menu for as long as there is no web site where somebody could be asked. */
export function withoutWebSite(items: readonly MenuItem[]): MenuItem[] {
  return items
    .filter(({ command }) => command !== 'application:contact-support')
    .map(item => (item.submenu ? { ...item, submenu: withoutWebSite(item.submenu) } : item));
}

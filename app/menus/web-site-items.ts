import type { MenuItem } from './menu-item';

const TO_WEB_SITE = new Set([
  'application:view-help',
  'application:view-getting-started',
  'application:contact-support',
]);

/** The menu for as long as there is no web site to which it could lead. */
export function withoutWebSite(items: readonly MenuItem[]): MenuItem[] {
  const left = items
    .filter(({ command = '' }) => !TO_WEB_SITE.has(command))
    .map(item => (item.submenu ? { ...item, submenu: withoutWebSite(item.submenu) } : item))
    .filter(({ role, submenu }) => role !== 'help' || submenu?.length !== 0);
  return left.filter((item, index) => !isNeedless(item, left[index + 1]));
}

/** A separator that nothing follows any more. One with an id waits for items to come. */
function isNeedless({ type, id }: MenuItem, next: MenuItem | undefined): boolean {
  return type === 'separator' && !id && (!next || next.type === 'separator');
}

import { WEB_SITE } from '../src/config/service-addresses';
import type { MenuSurroundings } from './common-menus';
import { darwinMenu } from './darwin';
import { linuxMenu } from './linux';
import type { MenuItem } from './menu-item';
import { withoutWebSite } from './web-site-items';
import { win32Menu } from './win32';

const MENUS = { darwin: darwinMenu, linux: linuxMenu, win32: win32Menu };

/**
 * The menu that a window begins with; its packages add to it. To be built after the interface's
 * language has been chosen.
 */
export function platformMenu(surroundings: MenuSurroundings): MenuItem[] {
  const menu = MENUS[surroundings.platform](surroundings);
  return WEB_SITE ? menu : withoutWebSite(menu);
}

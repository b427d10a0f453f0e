import type { MenuSurroundings } from './common-menus';
import { darwinMenu } from './darwin';
import { linuxMenu } from './linux';
import type { MenuItem } from './menu-item';
import { win32Menu } from './win32';

const MENUS = { darwin: darwinMenu, linux: linuxMenu, win32: win32Menu };

/**
 * The menu that a window begins with; its packages add to it. To be built after the interface's
 * language has been chosen.
 */
export function platformMenu(surroundings: MenuSurroundings): MenuItem[] {
  return MENUS[surroundings.platform](surroundings);
}

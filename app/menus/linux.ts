/*
 * Puts together the Linux menu bar, with File before the shared menus and Help after them. Linux
 * has no application menu, so adding an account and quitting are in File, version and license are
 * in Help, and the settings come at the end of the shared Edit menu.
 */
import { localized } from '../src/intl';
import { commonMenus, type MenuSurroundings } from './common-menus';
import { dots, item, separator, type MenuItem } from './menu-item';

export function linuxMenu(surroundings: MenuSurroundings): MenuItem[] {
  return [fileMenu(), ...commonMenus(surroundings), helpMenu()];
}

function fileMenu(): MenuItem {
  // The way to quit from the menu is here, as the shared menus have none.
  return {
    id: 'File',
    label: localized('File'),
    submenu: [
      item(localized('Sync New Mail Now'), 'window:sync-mail-now'),
      separator(),
      item(dots(localized('New Message')), 'application:new-message'),
      separator(),
      item(dots(localized('Add Account')), 'application:add-account', { args: { source: 'Menu' } }),
      item(localized('Close Window'), 'window:close'),
      separator(),
      item(localized('Print Current Thread'), 'core:print-thread'),
      separator(),
      item(localized('Quit'), 'application:quit'),
    ],
  };
}

function helpMenu(): MenuItem {
  // `VERSION` is a placeholder that the application menu's test expects to read, for example,
  // `Version 1.2.0`. Linux gets this line alone, without the update entries.
  return {
    id: 'Help',
    label: localized('Help'),
    role: 'help',
    submenu: [
      { label: 'VERSION', enabled: false },
      separator(),
      item(localized('Quenby Help'), 'application:view-help'),
      separator(),
      item(localized('Getting Started Guide'), 'application:view-getting-started'),
      item(localized('Contact Support'), 'application:contact-support'),
      separator(),
      item(localized('View License'), 'application:view-license'),
    ],
  };
}

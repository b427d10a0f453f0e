/*
 * Puts together the macOS menu bar: the application menu first, then File, the shared menus and
 * Help. What macOS users look for under the program's name, such as settings, accounts, updates,
 * hiding and quitting, stands there, so the File and Help menus are shorter than their Linux
 * counterparts.
 */
import { localized } from '../src/intl';
import { commonMenus, type MenuSurroundings } from './common-menus';
import { dots, item, separator, type MenuItem } from './menu-item';
import { versionItems } from './update-items';

export function darwinMenu(surroundings: MenuSurroundings): MenuItem[] {
  // macOS treats the first menu of the bar as the application menu, so nothing may come before it.
  return [applicationMenu(), fileMenu(), ...commonMenus(surroundings), helpMenu()];
}

function applicationMenu(): MenuItem {
  // The shared Edit menu leaves the settings out on macOS because they are here. `versionItems`
  // adds four entries, three of them hidden at first.
  return {
    id: 'Quenby',
    label: 'Quenby',
    submenu: [
      item(localized('About Quenby'), 'application:about'),
      item(localized('View License'), 'application:view-license'),
      separator(),
      item(localized('Preferences'), 'application:open-preferences'),
      item(dots(localized('Change Theme')), 'window:launch-theme-picker'),
      item(dots(localized('Install Theme')), 'window:install-package'),
      separator(),
      item(dots(localized('Add Account')), 'application:add-account', { args: { source: 'Menu' } }),
      ...versionItems(),
      separator(),
      separator(),
      { label: localized('Services'), submenu: [] },
      separator(),
      item(localized('Hide Quenby'), 'application:hide'),
      item(localized('Hide Others'), 'application:hide-other-applications'),
      item(localized('Show All'), 'application:unhide-all-applications'),
      separator(),
      item(localized('Quit'), 'application:quit'),
    ],
  };
}

function fileMenu(): MenuItem {
  // Quitting and adding an account are left to the application menu.
  return {
    id: 'File',
    label: localized('File'),
    submenu: [
      item(localized('Sync New Mail Now'), 'window:sync-mail-now'),
      separator(),
      item(localized('New Message'), 'application:new-message'),
      separator(),
      item(localized('Close Window'), 'window:close'),
      separator(),
      item(localized('Print Current Thread'), 'core:print-thread'),
    ],
  };
}

function helpMenu(): MenuItem {
  // The license is in the application menu and therefore not repeated here.
  return {
    id: 'Help',
    label: localized('Help'),
    role: 'help',
    submenu: [
      item(localized('Quenby Help'), 'application:view-help'),
      separator(),
      item(localized('Getting Started Guide'), 'application:view-getting-started'),
      item(localized('Contact Support'), 'application:contact-support'),
    ],
  };
}

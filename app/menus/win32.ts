/*
 * Builds the Windows menu as one list that begins with the shared menus and goes on with single
 * entries. The test of the templates compares this whole sequence, separators included.
 */
import { localized } from '../src/intl';
import { commonMenus, type MenuSurroundings } from './common-menus';
import { dots, item, separator, type MenuItem } from './menu-item';
import { versionItems } from './update-items';

/** Seen as the pop-up of the menu button: what is a menu elsewhere ends it as plain items. */
export function win32Menu(surroundings: MenuSurroundings): MenuItem[] {
  // Help, settings and quitting have no menu of their own here, so they follow as entries without
  // a submenu. Of the four that `versionItems` adds, three are hidden at first; the version line
  // stays visible between the separators in any state.
  return [
    ...commonMenus(surroundings),
    separator(),
    item(dots(localized('Help')), 'application:view-help', { role: 'help' }),
    item(dots(localized('Getting Started Guide')), 'application:view-getting-started'),
    item(dots(localized('Contact Support')), 'application:contact-support'),
    item(localized('View License'), 'application:view-license'),
    separator(),
    item(localized('Sync New Mail Now'), 'window:sync-mail-now'),
    separator(),
    item(localized('Preferences'), 'application:open-preferences'),
    item(dots(localized('Add Account')), 'application:add-account', { args: { source: 'Menu' } }),
    item(dots(localized('Change Theme')), 'window:launch-theme-picker'),
    item(dots(localized('Install Theme')), 'window:install-package'),
    separator(),
    ...versionItems(),
    separator(),
    item(localized('Print Current Thread'), 'core:print-thread'),
    separator(),
    item(localized('Exit'), 'application:quit'),
  ];
}

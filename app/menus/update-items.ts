import { localized } from '../src/intl';
import { item, type MenuItem } from './menu-item';

/** The version, and three items of which the main process shows the one that fits. */
export function versionItems(): MenuItem[] {
  return [
    { label: 'VERSION', enabled: false },
    item(localized('Restart and Install Update'), 'application:install-update', { visible: false }),
    item(localized('Check for Updates'), 'application:check-for-update', { visible: false }),
    { label: localized('Downloading Update'), enabled: false, visible: false },
  ];
}

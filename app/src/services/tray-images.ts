import { getPlatform, hostOfWindow } from '../platform/current-platform';
import { trayImagePath, type InboxState } from '../utils/tray-image-path';

/** The icons of the system's tray as they look on this desktop. */
export const inboxZeroIcon = () => pathOf('Zero');
export const inboxFullIcon = () => pathOf('Full');
export const inboxFullUnreadIcon = () => pathOf('Full-UnreadItems');
export const inboxFullNewIcon = () => pathOf('Full-NewItems');

function pathOf(state: InboxState): string {
  return trayImagePath(state, {
    platform: getPlatform(),
    resourcePath: AppEnv.getLoadSettings().resourcePath!,
    theme: AppEnv.config.get('core.workspace.traySystemTheme'),
    currentDesktop: hostOfWindow()?.boot.environment.XDG_CURRENT_DESKTOP,
    isDark: () => AppEnv.themes.isSystemDark,
  });
}

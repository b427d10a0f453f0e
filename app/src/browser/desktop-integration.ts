import { EventEmitter } from 'node:events';

/**
 * What ties the client to the desktop around it: updates, tray, accent colour. None of it is there
 * yet. Each name answers as on a desktop that offers nothing.
 */

export type UpdateState =
  | 'unsupported'
  | 'idle'
  | 'checking'
  | 'downloading'
  | 'update-available'
  | 'no-update-available'
  | 'error';

export class AutoUpdateManager extends EventEmitter<{ 'state-changed': [state: UpdateState] }> {
  getState(): UpdateState {
    return 'unsupported';
  }

  check() {}

  /** Whether the program is about to quit and install. */
  install(): boolean {
    return false;
  }
}

export class SystemTrayManager {
  updateTraySettings(_iconPath: string, _unreadString: string) {}

  destroyTray() {}
}

export class SystemAccentWatcher extends EventEmitter<{
  change: [color: string | null];
  'dark-mode-change': [isDark: boolean];
}> {
  getCurrent(): string | null {
    return null;
  }

  getDarkMode(): boolean {
    return false;
  }
}

import { EventEmitter } from 'node:events';

/**
 * What ties the client to the desktop around it: tray, accent colour. None of it is there yet. Each
 * name answers as on a desktop that offers nothing.
 */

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

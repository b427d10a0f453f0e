import { EventEmitter } from 'node:events';

/** The colours of the desktop around us. So far it answers as on one that has none. */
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

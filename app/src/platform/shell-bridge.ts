import { isBrowser } from './current-platform';
import { askHost, tellHost } from './host-requests';
import { safeShell, type OpeningShell } from './safe-shell';

/** The system outside of the client. */
export interface ShellBridge extends OpeningShell {
  /** In the system's file manager. */
  showItemInFolder(fullPath: string): void;
}

const hostShell: ShellBridge = {
  ...safeShell({
    openExternal: (url, options) => askHost('shell:open-external', url, options),
    openPath: path => askHost('shell:open-path', path),
  }),
  showItemInFolder: fullPath => tellHost('shell:show-item-in-folder', fullPath),
};

const webShell: ShellBridge = {
  async openExternal(url) {
    // Whoever owns the address must not be able to steer the client's own page.
    window.open(url, '_blank', 'noopener');
  },
  openPath: async () => 'Opening local files is not supported in the web app.',
  showItemInFolder() {},
};

export const shellBridge: ShellBridge = isBrowser() ? webShell : hostShell;

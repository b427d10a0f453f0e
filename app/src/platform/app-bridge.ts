import {
  askApplication,
  callApplication,
  tellApplication,
  type NumberedMenuItem,
} from './application-requests';
import { showBrowserContextMenu, type MenuItem, type MenuTitle } from './context-menu';
import { hostOfWindow, isBrowser } from './current-platform';
import type { HostBoot } from './host-page';
import { ipcBridge } from './ipc';
import { withoutBrowserForm } from './missing-operations';

/** The program as a whole. */
export interface AppBridge {
  quit(): void;
  /** Starts the program again behind its end; callers then quit. */
  relaunch(): void;
  getPath(name: keyof HostBoot['paths']): string;
  /** Whether the system hands links such as `mailto:` to this program. */
  isDefaultProtocolClient(protocol: string): Promise<boolean>;
  /** Resolves with false when the person has to choose it in the system's own settings. */
  setAsDefaultProtocolClient(protocol: string): Promise<boolean>;
  removeAsDefaultProtocolClient(protocol: string): Promise<void>;
  /** A `mailto:` or `quenby:` link, as if the system had handed it over. */
  openUrl(url: string): void;
  /** Whether this program starts when the person logs in. */
  getLoginItemSettings(): Promise<LoginItemSettings>;
  setLoginItemSettings(settings: LoginItemSettings): void;
  isApplicationQuitting(): boolean;
  /** At the pointer. */
  popupApplicationMenu(): void;
  /** One of its menus, by its label, below the title in a menu bar. */
  openApplicationMenu(label: string, title: MenuTitle): void;
  getOpenWindowCount(): number;
  /** The release that is ready to be installed, or to be fetched; null when there is none. */
  getAvailableUpdate(): ReleaseDetails | null;
}

/** A newer release of the program. */
export interface ReleaseDetails {
  readonly releaseVersion?: string;
  /** "manual-download" when the person has to fetch it. */
  readonly releaseNotes?: string | null;
}

export interface LoginItemSettings {
  readonly openAtLogin: boolean;
}

const hostApp: AppBridge = {
  quit: () => ipcBridge.send('command', 'application:quit'),
  relaunch: () => tellApplication('application:relaunch'),
  getPath: name => hostOfWindow()!.boot.paths[name],
  isDefaultProtocolClient: protocol => askApplication('default-client:is-registered', protocol),
  setAsDefaultProtocolClient: protocol => askApplication('default-client:register', protocol),
  removeAsDefaultProtocolClient: protocol => askApplication('default-client:reset', protocol),
  openUrl: url => tellApplication('application:open-url', url),
  getLoginItemSettings: async () => ({
    openAtLogin: await askApplication('launch-at-login:is-on'),
  }),
  setLoginItemSettings: ({ openAtLogin }) => tellApplication('launch-at-login:turn', openAtLogin),
  isApplicationQuitting: () => hostOfWindow()!.state.isQuitting,
  popupApplicationMenu: () => showBrowserContextMenu(applicationMenu()),
  openApplicationMenu(label, title) {
    const menu = applicationMenu().find(item => item.label === label);
    showBrowserContextMenu(menu?.submenu ?? [], title);
  },
  getOpenWindowCount: () => hostOfWindow()!.state.openWindowCount,
  getAvailableUpdate: () =>
    (hostOfWindow()!.state.published.availableUpdate as ReleaseDetails | undefined) ?? null,
};

export const appBridge: AppBridge = isBrowser() ? withoutBrowserForm(hostApp) : hostApp;

function applicationMenu(): MenuItem[] {
  return withClicks(callApplication('application-menu:items'));
}

/** The page shows the menu, and the main process does what is chosen. */
function withClicks(items: readonly NumberedMenuItem[]): MenuItem[] {
  return items.map(({ number, submenu, ...item }) => ({
    ...item,
    ...(submenu ? { submenu: withClicks(submenu) } : {}),
    click: () => tellApplication('application-menu:choose', number),
  }));
}

import type { DesktopHost, HostTrayIcon, TrayMenuItem } from '../../../../host/contract';
import { localized } from '../../intl';
import { trayImagePath } from '../../utils/tray-image-path';
import type { SystemAccentWatcher } from './system-accent-watcher';
import type { QuenbyWindow } from '../quenby-window';
import type { WindowManager } from '../window-manager';

const SETTING = 'core.workspace.systemTray';

/** What the icon needs of the application, whose commands its menu gives. */
interface TrayApplication {
  readonly host: Pick<DesktopHost, 'createTrayIcon'>;
  readonly options: { readonly resourcePath: string };
  readonly config: {
    get(keyPath: string): any;
    onDidChange(keyPath: string, callback: (change: { newValue: any }) => void): unknown;
  };
  readonly windowManager: Pick<WindowManager, 'getVisibleWindows' | 'getOpenWindows'>;
  readonly systemAccentWatcher: Pick<SystemAccentWatcher, 'getDarkMode'>;
  emit(command: string): unknown;
}

/** The icon in the system's tray, by which the person finds a program without a window. */
export class SystemTrayManager {
  private icon: HostTrayIcon | null = null;
  private iconPath: string | null = null;
  private unreadString = '';
  /** By the last click, which the next one takes back. */
  private hiddenWindows: readonly QuenbyWindow[] = [];

  constructor(
    private readonly platform: string,
    private readonly application: TrayApplication,
  ) {
    application.config.onDidChange(SETTING, ({ newValue }) =>
      newValue === false ? this.destroyTray() : this.initTray(),
    );
    this.initTray();
  }

  /** Whether the person can bring a program back that has no window in sight. */
  get isInReach(): boolean {
    return this.application.config.get(SETTING) !== false && Boolean(this.icon?.isShown);
  }

  initTray(): void {
    if (this.icon || this.application.config.get(SETTING) === false) return;
    this.icon = this.application.host.createTrayIcon({
      imagePath: this.iconPath ?? this.defaultIconPath(),
      toolTip: this.toolTip(),
      menu: this.menu(),
      clicked: () => this.toggleWindows(),
    });
  }

  /** On Linux it stays until the program ends. */
  destroyTray(): void {
    if (!this.icon?.destroy) return;
    this.icon.destroy();
    this.icon = null;
  }

  updateTraySettings(iconPath: string, unreadString: string): void {
    if (iconPath !== this.iconPath) {
      this.iconPath = iconPath;
      this.icon?.setImage(iconPath);
    }
    if (unreadString !== this.unreadString) {
      this.unreadString = unreadString;
      this.icon?.setToolTip(this.toolTip());
    }
  }

  /** Until the main window knows what is in the inbox. Other systems begin with an empty picture. */
  private defaultIconPath(): string | null {
    const { options, config, systemAccentWatcher } = this.application;
    if (this.platform !== 'linux') return null;
    return trayImagePath('Full', {
      platform: this.platform,
      resourcePath: options.resourcePath,
      theme: config.get('core.workspace.traySystemTheme'),
      currentDesktop: process.env.XDG_CURRENT_DESKTOP,
      isDark: () => systemAccentWatcher.getDarkMode(),
    });
  }

  private toolTip(): string {
    return this.unreadString && localized('%1$@ unread messages', this.unreadString);
  }

  private menu(): TrayMenuItem[] {
    const item = (label: string, command: string): TrayMenuItem => ({
      label,
      click: () => this.application.emit(command),
    });
    return [
      ...(this.platform === 'win32'
        ? []
        : [item(localized('Open Inbox'), 'application:show-main-window')]),
      item(localized('New Message'), 'application:new-message'),
      item(localized('Preferences'), 'application:open-preferences'),
      'separator',
      item(localized('Quit Quenby'), 'application:quit'),
    ];
  }

  private toggleWindows(): void {
    if (this.platform === 'darwin') return; // which opens the menu
    const { windowManager } = this.application;
    // A minimised window is out of sight, too.
    const inSight = windowManager.getVisibleWindows().filter(window => !window.isMinimized());
    if (inSight.length === 0) {
      this.application.emit('application:show-main-window');
      const open = windowManager.getOpenWindows();
      for (const window of this.hiddenWindows) if (open.includes(window)) window.show();
    }
    this.hiddenWindows = inSight;
    for (const window of inSight) window.hide();
  }
}

import { BadgeStore, Platform, TrayImages } from 'quenby-exports';

const STYLE = 'core.workspace.trayIconStyle';
const THEME = 'core.workspace.traySystemTheme';

/** Chooses the icon in the system's tray by what is in the inbox. The main process shows it. */
export class SystemTrayIconStore {
  /** Whether mail can have come without anybody seeing it. */
  private isInBackground = false;
  private unsubscribers: (() => void)[] = [];

  activate(): void {
    this.updateIcon();
    const { config } = AppEnv;
    const settings = [STYLE, THEME].map(name => config.onDidChange(name, this.updateIcon));
    this.unsubscribers = [
      BadgeStore.listen(this.updateIcon),
      ...settings.map(setting => () => setting.dispose()),
      ...['browser-window-show', 'browser-window-focus'].map(event => on(event, this.comeForward)),
      ...['browser-window-hide', 'browser-window-blur'].map(event => on(event, this.goBack)),
    ];
    Platform.ipcBridge.on('system-dark-mode-changed', this.updateIcon);
  }

  deactivate(): void {
    for (const unsubscribe of this.unsubscribers.splice(0)) unsubscribe();
    Platform.ipcBridge.removeListener('system-dark-mode-changed', this.updateIcon);
  }

  private readonly comeForward = () => {
    this.isInBackground = false;
    this.updateIcon();
  };

  private readonly goBack = () => {
    this.isInBackground = true;
  };

  private readonly updateIcon = () => {
    const unread = BadgeStore.unread().toLocaleString(Platform.systemLanguage);
    Platform.ipcBridge.send('update-system-tray', this.icon(), unread);
  };

  private icon(): string {
    if (BadgeStore.total() === 0) return TrayImages.inboxZeroIcon();
    const style = AppEnv.config.get(STYLE) ?? 'blue';
    if (BadgeStore.unread() === 0 || style === 'none') return TrayImages.inboxFullIcon();
    return style !== 'blue' && this.isInBackground
      ? TrayImages.inboxFullNewIcon()
      : TrayImages.inboxFullUnreadIcon();
  }
}

function on(event: string, listener: () => void): () => void {
  window.addEventListener(event, listener);
  return () => window.removeEventListener(event, listener);
}

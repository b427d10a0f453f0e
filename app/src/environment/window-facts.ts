import { hostOfWindow } from '../platform/current-platform';
import type { LoadSettings } from './load-settings';

/** What this window is. The spare window becomes another one while its page goes on. */
export class WindowFacts {
  private loadSettings!: LoadSettings;

  /** @param settings as the main process tells them, unless there is none */
  constructor(settings = hostOfWindow()!.boot.loadSettings as unknown as LoadSettings) {
    this.becomeWindow(settings);
  }

  getLoadSettings(): LoadSettings {
    return this.loadSettings;
  }

  getWindowType(): string {
    return this.loadSettings.windowType;
  }

  getWindowProps(): Readonly<Record<string, any>> {
    return this.loadSettings.windowProps ?? {};
  }

  getVersion(): string {
    return this.loadSettings.appVersion;
  }

  getConfigDirPath(): string {
    return this.loadSettings.configDirPath;
  }

  isMainWindow(): boolean {
    return Boolean(this.loadSettings.mainWindow);
  }

  isEmptyWindow(): boolean {
    return this.getWindowType() === 'emptyWindow';
  }

  isComposerWindow(): boolean {
    return this.getWindowType() === 'composer';
  }

  isThreadWindow(): boolean {
    return this.getWindowType() === 'thread-popout';
  }

  inDevMode(): boolean {
    return this.loadSettings.devMode;
  }

  inSafeMode(): boolean {
    return this.loadSettings.safeMode;
  }

  inSpecMode(): boolean {
    return Boolean(this.loadSettings.isSpec);
  }

  protected becomeWindow(settings: LoadSettings) {
    const { windowKey, windowType } = settings;
    const { classList } = document.body;
    classList.remove(`window-type-${this.loadSettings?.windowType}`);
    classList.add(`window-type-${windowType}`);
    // Only a name: a page that loads again is told everything else anew.
    if (windowKey) history.replaceState(null, '', `?window=${encodeURIComponent(windowKey)}`);
    this.loadSettings = settings;
  }
}

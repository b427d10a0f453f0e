import type { WindowOptions } from '../environment/load-settings';
import { isLinux, isMac } from '../platform/current-platform';
import { QuenbyWindow, type WindowSurroundings } from './quenby-window';
import { EMPTY_WINDOW } from './window-kinds';

export interface WindowLauncherOptions {
  readonly surroundings: WindowSurroundings;
  /** The setting `core.workspace.menubarStyle`, as it is now. */
  menubarStyle(): string | undefined;
  onCreatedHotWindow(window: QuenbyWindow): void;
}

/** Once a window has booted, its mail appears: no other page may take the computer's time till then. */
const SPARE_DELAY_MS = 2000;

/**
 * Builds the windows. One spare window is kept ready out of sight: its page has booted and becomes
 * whatever is asked for next, so that a composer opens without waiting.
 */
export class WindowLauncher {
  hotWindow: QuenbyWindow | null = null;
  private keyless = 0;
  private isEnded = false;

  constructor(private readonly options: WindowLauncherOptions) {}

  newWindow(options: WindowOptions): QuenbyWindow {
    const defaults = this.defaultOptions();
    const windowKey = options.windowKey ?? `${options.windowType}-${this.keyless++}`;
    const all = { ...defaults, ...options, windowKey };
    const canUseSpare =
      all.bootstrapScript === defaults.bootstrapScript &&
      Boolean(all.frame) === Boolean(defaults.frame);
    const window = canUseSpare
      ? this.fromSpare(all, options)
      : new QuenbyWindow(all, this.options.surroundings);
    window.waitForLoad(() => setTimeout(() => this.createHotWindow(), SPARE_DELAY_MS).unref());
    if (!all.initializeInBackground && !all.hidden) window.showWhenLoaded();
    return window;
  }

  createHotWindow() {
    if (this.isEnded || this.hotWindow) return;
    const window = new QuenbyWindow(this.defaultOptions(), this.options.surroundings);
    this.hotWindow = window;
    this.options.onCreatedHotWindow(window);
    if (process.env.SHOW_HOT_WINDOW === 'true') window.showWhenLoaded();
  }

  /** The spare window keeps the frame that it was made with. */
  renewHotWindow() {
    if (!this.hotWindow) return;
    this.hotWindow.destroy();
    this.hotWindow = null;
    this.createHotWindow();
  }

  /** The spare window has closed, and nobody can have it any more. */
  forget(window: QuenbyWindow) {
    if (window === this.hotWindow) this.hotWindow = null;
  }

  cleanupBeforeAppQuit() {
    this.isEnded = true;
    this.hotWindow?.destroy();
    this.hotWindow = null;
  }

  private fromSpare(
    all: WindowOptions & { windowKey: string },
    asked: WindowOptions,
  ): QuenbyWindow {
    const { windowType } = all;
    if (!windowType || windowType === EMPTY_WINDOW) throw new Error('Must specify a windowType');
    const spare = this.hotWindow;
    // The first one, or two asked for in a row: the next spare isn't there yet.
    if (!spare) return new QuenbyWindow(all, this.options.surroundings);
    this.hotWindow = null;
    // Not at once: the window that was asked for comes first.
    setImmediate(() => this.createHotWindow());

    spare.windowKey = all.windowKey;
    spare.windowType = windowType;
    if (asked.bounds) spare.hostWindow.setBounds(asked.bounds);
    const { width, height } = asked;
    if (width && height) spare.hostWindow.setBounds({ width, height });
    spare.setLoadSettings({ ...spare.loadSettings(), ...all, windowType });
    return spare;
  }

  private defaultOptions(): WindowOptions {
    const options: WindowOptions = {
      frame: !isMac(),
      toolbar: !isLinux(),
      hidden: false,
      resizable: true,
      windowType: EMPTY_WINDOW,
      bootstrapScript: 'secondary-window-bootstrap',
    };
    if (!isLinux()) return options;
    switch (this.options.menubarStyle() ?? 'hamburger') {
      case 'autohide':
        return { ...options, autoHideMenuBar: true };
      case 'hamburger':
        return { ...options, frame: false, toolbar: true };
      default:
        return options;
    }
  }
}

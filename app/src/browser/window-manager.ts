import type { DesktopHost, HostWindow } from '../../../host/contract';
import type { Config } from '../config/config';
import type { WindowOptions } from '../environment/load-settings';
import { isMac } from '../platform/current-platform';
import type { Rectangle } from '../platform/host-page';
import { QuenbyWindow } from './quenby-window';
import { UnseenProgram } from './unseen-program';
import { coreWindowOptions, MAIN_WINDOW } from './window-kinds';
import { WindowLauncher } from './window-launcher';
import { isForWriting, withSavedDraft } from './windows-for-writing';

export interface WindowManagerOptions {
  readonly host: DesktopHost;
  readonly config: Pick<Config, 'get' | 'onDidChange'>;
  readonly appVersion: string;
  readonly resourcePath: string;
  readonly configDirPath: string;
  readonly devMode: boolean;
  readonly safeMode: boolean;
  readonly initializeInBackground: boolean;
  /** Whether the person finds the program without a window: in the tray, for example. */
  isInReach(): boolean;
  /** Called for every window, the spare one included. */
  onWindow(window: QuenbyWindow): void;
}

export interface WindowDimensions extends Rectangle {
  readonly maximized: boolean;
  readonly fullScreen: boolean;
}

/** All windows of the client, by their keys. */
export class WindowManager {
  private readonly windows = new Map<string, QuenbyWindow>();
  /** Such as those that show attachments. */
  private readonly othersInSight = new Set<HostWindow>();
  private readonly launcher: WindowLauncher;
  private readonly unseenProgram: UnseenProgram;
  private initializeInBackground: boolean;

  constructor(private readonly options: WindowManagerOptions) {
    const { host, config } = options;
    this.initializeInBackground = options.initializeInBackground;
    this.unseenProgram = new UnseenProgram({
      quit: () => host.quit(),
      isSeen: () => this.getVisibleWindowCount() + this.othersInSight.size > 0,
      isInReach: () => this.isInReach(),
      // The main window sends it, also when it could be taken back until now.
      askAboutMail: () => this.get(MAIN_WINDOW)?.sendMessage('report-when-mail-has-left'),
      hasMainWindow: () => this.get(MAIN_WINDOW)?.isLoaded() ?? false,
    });
    this.launcher = new WindowLauncher({
      surroundings: {
        ...options,
        closing: (window, event) => this.closing(window, event),
        givenUp: window => this.giveUp(window),
      },
      menubarStyle: () => config.get('core.workspace.menubarStyle'),
      onCreatedHotWindow: window => this.register(window),
    });
    config.onDidChange('core.workspace.menubarStyle', () => this.launcher.renewHotWindow());
  }

  get(windowKey: string): QuenbyWindow | undefined {
    return this.windows.get(windowKey);
  }

  /** The client's own handle on a window of the host. */
  windowOf(hostWindow: HostWindow): QuenbyWindow | undefined {
    return [...this.windows.values()].find(window => window.hostWindow === hostWindow);
  }

  /** Opens the one window of a kind, or brings it forward. */
  ensureWindow(
    windowKey: string,
    extraOptions: WindowOptions = {},
    { preserveHiddenOrMinimized = false } = {},
  ) {
    const window = this.get(windowKey);
    if (!window) {
      const { screens } = this.options.host;
      const core = coreWindowOptions(windowKey, screens, this.initializeInBackground);
      this.newWindow({ ...core, ...extraOptions });
      // One that has to be built again later was asked for by somebody.
      if (windowKey === MAIN_WINDOW) this.initializeInBackground = false;
      return;
    }
    // Its page shows it as soon as there is something to see.
    if (window.loadSettings().hidden && !window.hasBeenShown) return;
    if (preserveHiddenOrMinimized) return;
    if (window.isMinimized()) {
      window.restore();
      window.focus();
    } else if (!window.isVisible()) {
      window.showWhenLoaded();
    } else {
      window.focus();
    }
  }

  newWindow(options: WindowOptions = {}): QuenbyWindow {
    const { windowKey } = options;
    if (windowKey && this.windows.has(windowKey)) {
      throw new Error(
        `WindowManager: Attempting to register a new window for an existing windowKey (${windowKey}). Use 'get()' to retrieve the existing window instead.`,
      );
    }
    const window = this.launcher.newWindow(options);
    this.register(window);
    return window;
  }

  /** Brings those back in which somebody was writing. */
  reopenForWriting(lost: readonly HostWindow[]) {
    for (const { loadSettings, state } of lost) {
      const options: WindowOptions = loadSettings;
      const { windowKey = '', windowType } = options;
      if (!isForWriting(windowType) || this.windows.has(windowKey)) continue;
      this.newWindow({ ...withSavedDraft(options), bounds: state.bounds });
    }
  }

  /** The main window first, then the newest. */
  getOpenWindows(): QuenbyWindow[] {
    const order = (window: QuenbyWindow) =>
      window.loadSettings().mainWindow ? Infinity : window.id;
    return this.withoutSpare().sort((one, other) => (order(one) < order(other) ? 1 : -1));
  }

  getOpenWindowCount(): number {
    return this.withoutSpare().length;
  }

  getVisibleWindows(): QuenbyWindow[] {
    return [...this.windows.values()].filter(window => window.isVisible());
  }

  getVisibleWindowCount(): number {
    return this.getVisibleWindows().length;
  }

  getAllWindowDimensions(): Record<string, WindowDimensions> {
    const dimensions = this.withoutSpare().map(window => {
      const { isMaximized, isFullScreen } = window.hostWindow.state;
      const own = { ...window.getDimensions(), maximized: isMaximized, fullScreen: isFullScreen };
      return [window.windowKey, own] as const;
    });
    return Object.fromEntries(dimensions);
  }

  /** To every page but the spare one's, and but that of the window that is excepted. */
  sendToAllWindows(channel: string, { except }: { except?: HostWindow }, ...args: unknown[]) {
    for (const { hostWindow } of this.withoutSpare()) {
      if (hostWindow !== except) hostWindow.send(channel, ...args);
    }
  }

  focusedWindow(): QuenbyWindow | undefined {
    return [...this.windows.values()].find(window => window.isFocused());
  }

  /** The program goes on for somebody who reads in a window that is none of the client's own. */
  stayFor(window: HostWindow) {
    this.othersInSight.add(window);
    window.once('closed', () => {
      this.othersInSight.delete(window);
      this.unseenProgram.windowGone();
    });
  }

  /** A program that nobody sees has to go on. */
  mailIsLeaving() {
    this.unseenProgram.mailIsLeaving();
  }

  /** Nothing keeps a program any more that nobody sees. */
  mailHasLeft() {
    this.unseenProgram.mailHasLeft();
  }

  /**
   * Ends the program out of sight, once the mail has left that the person has sent.
   *
   * @param giveUp called instead when that takes too long
   */
  quitAfterMail(giveUp: () => void) {
    for (const window of [...this.getVisibleWindows(), ...this.othersInSight]) window.hide();
    this.unseenProgram.endAfterMail(giveUp);
  }

  /** The program ends a while after its last window, unless another one opens. */
  quitWinLinuxIfNoWindows() {
    if (!isMac()) this.unseenProgram.checkLater();
  }

  cleanupBeforeAppQuit() {
    this.launcher.cleanupBeforeAppQuit();
  }

  /** Asks nobody: neither the rules for closing nor the pages. */
  destroyAllWindows() {
    this.cleanupBeforeAppQuit();
    for (const window of [...this.windows.values()]) window.destroy();
  }

  private register(window: QuenbyWindow) {
    const { windowKey } = window;
    const formerKey = [...this.windows].find(([, known]) => known === window)?.[0];
    if (formerKey !== undefined) this.windows.delete(formerKey);
    this.windows.set(windowKey, window);
    if (formerKey === undefined) {
      window.hostWindow.on('closed', () => this.closed(window));
      window.hostWindow.on('show', () => this.unseenProgram.shown());
      this.options.onWindow(window);
    }
    this.shareOpenWindows();
  }

  private closed(window: QuenbyWindow) {
    this.windows.delete(window.windowKey);
    this.launcher.forget(window);
    this.shareOpenWindows();
    if (window.isVisible()) this.unseenProgram.windowGone();
    this.quitWinLinuxIfNoWindows();
  }

  private closing(window: QuenbyWindow, event: { preventDefault(): void }) {
    const isLastInSight = window.isVisible() && this.getVisibleWindowCount() === 1;
    if (window.neverClose) {
      event.preventDefault();
      this.hideInstead(window);
    } else if (isLastInSight && !this.get(MAIN_WINDOW) && !this.isInReach()) {
      event.preventDefault();
      this.options.host.quit(); // which closes this window too
    }
  }

  private isInReach(): boolean {
    return isMac() || this.options.isInReach();
  }

  private giveUp(window: QuenbyWindow) {
    window.destroy();
    // The others can neither save nor send anything without the main window.
    const isMissed = window.neverClose && this.getVisibleWindowCount() > 0;
    if (isMissed && !this.options.host.isQuitting) this.ensureWindow(MAIN_WINDOW);
  }

  private hideInstead(window: QuenbyWindow) {
    const { hostWindow } = window;
    if (hostWindow.state.isFullScreen) {
      hostWindow.once('leave-full-screen', () => this.hideInstead(window));
      hostWindow.setFullScreen(false);
      return;
    }
    window.hide();
    this.unseenProgram.windowGone();
    this.quitWinLinuxIfNoWindows();
  }

  private withoutSpare(): QuenbyWindow[] {
    return [...this.windows.values()].filter(window => window !== this.launcher.hotWindow);
  }

  /** What pages can ask about the other windows without waiting. */
  private shareOpenWindows() {
    const openWindowKeys = this.getOpenWindows().map(window => window.windowKey);
    this.options.host.share({ openWindowKeys, openWindowCount: openWindowKeys.length });
  }
}

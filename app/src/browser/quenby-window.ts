import { EventEmitter } from 'node:events';
import type { DesktopHost, HostWindow } from '../../../host/contract';
import type { LoadSettings, WindowOptions } from '../environment/load-settings';
import type { Rectangle } from '../platform/host-page';
import { askAboutBrokenPage } from './broken-pages';
import { isForWriting, withSavedDraft } from './windows-for-writing';

/** What all windows are given alike. */
export interface WindowSurroundings {
  readonly host: DesktopHost;
  readonly appVersion: string;
  readonly resourcePath: string;
  readonly configDirPath: string;
  readonly devMode: boolean;
  readonly safeMode: boolean;
  /** The rules for closing; whoever calls `preventDefault` keeps the window. */
  closing(window: QuenbyWindow, event: { preventDefault(): void }): void;
  /** The person waits no longer for its page, which stands still. */
  givenUp(window: QuenbyWindow): void;
}

type QuenbyWindowEvents = {
  /** The page has booted. */
  'window:loaded': [];
};

/** The colour in which account setup begins, before there is anything to see. */
const SETUP_BACKGROUND = '#111316';
/** Size of a window that nobody has asked a size for: the spare one. */
const DEFAULT_SIZE = { width: 800, height: 600 };

let keylessWindows = 0;
let isFirstWindow = true;

/** One window of the client, with the page in it. */
export class QuenbyWindow extends EventEmitter<QuenbyWindowEvents> {
  windowKey: string;
  windowType: string;
  /** Whether anybody has seen it yet. */
  hasBeenShown = false;
  readonly neverClose: boolean;
  readonly hostWindow: HostWindow;
  private isPageLoaded = false;
  /** The page began with other settings than it has now. */
  private hasNewSettings = false;

  constructor(
    options: WindowOptions,
    private readonly surroundings: WindowSurroundings,
  ) {
    super();
    this.windowType = options.windowType ?? 'default';
    this.windowKey = options.windowKey ?? `${this.windowType}-${keylessWindows++}`;
    this.neverClose = options.neverClose ?? false;
    this.hostWindow = surroundings.host.createWindow({
      windowKey: this.windowKey,
      title: options.title || 'Quenby',
      width: options.width ?? DEFAULT_SIZE.width,
      height: options.height ?? DEFAULT_SIZE.height,
      bounds: options.bounds,
      frame: options.frame,
      resizable: options.resizable,
      // Drafts that other windows save at the very end reach the mail server through its page.
      closesLast: options.mainWindow,
      ...(this.windowType === 'onboarding' && { backgroundColor: SETUP_BACKGROUND }),
      loadSettings: { ...this.firstSettings(options) },
    });
    this.listen();
  }

  get id(): number {
    return this.hostWindow.id;
  }

  get isForWriting(): boolean {
    return isForWriting(this.windowType);
  }

  loadSettings(): LoadSettings {
    return this.hostWindow.loadSettings as unknown as LoadSettings;
  }

  /** Gives the window another purpose, without loading its page again. */
  setLoadSettings(settings: LoadSettings) {
    this.hostWindow.loadSettings = { ...settings };
    this.hostWindow.setTitle(settings.title || 'Quenby');
    this.hasNewSettings = true;
    this.hostWindow.send('load-settings-changed', settings);
  }

  /** A page load begins, and takes the present settings with it. */
  pageStarts() {
    this.hasNewSettings = false;
  }

  /** The page reports that it has booted. */
  pageLoaded() {
    if (this.isPageLoaded) return;
    this.isPageLoaded = true;
    // It may not have listened yet when they changed.
    if (this.hasNewSettings) this.hostWindow.send('load-settings-changed', this.loadSettings());
    this.emit('window:loaded');
  }

  /** Calls back at once when the page has booted already. */
  waitForLoad(callback: () => void) {
    if (this.isPageLoaded) callback();
    else this.once('window:loaded', callback);
  }

  sendMessage(message: string, ...details: unknown[]) {
    this.waitForLoad(() => this.hostWindow.send(message, ...details));
  }

  /** The page dispatches the command to whatever has the focus in it. */
  sendCommand(command: string, ...args: unknown[]) {
    this.hostWindow.send('command', command, ...args);
  }

  showWhenLoaded() {
    this.waitForLoad(() => {
      this.show();
      this.focus();
    });
  }

  getDimensions(): Rectangle {
    return this.hostWindow.state.bounds;
  }

  close() {
    this.hostWindow.close();
  }

  destroy() {
    this.hostWindow.destroy();
  }

  hide() {
    this.hostWindow.hide();
  }

  show() {
    this.hostWindow.show();
  }

  focus() {
    this.hostWindow.focus();
  }

  minimize() {
    this.hostWindow.minimize();
  }

  maximize() {
    this.hostWindow.maximize();
  }

  restore() {
    this.hostWindow.restore();
  }

  reload() {
    this.hostWindow.loadSettings = { ...withSavedDraft(this.loadSettings()) };
    this.hostWindow.reload();
  }

  toggleDevTools() {
    this.hostWindow.toggleDevTools();
  }

  isFocused(): boolean {
    return this.hostWindow.state.isFocused;
  }

  isMinimized(): boolean {
    return this.hostWindow.state.isMinimized;
  }

  isVisible(): boolean {
    return this.hostWindow.state.isVisible;
  }

  isLoaded(): boolean {
    return this.isPageLoaded;
  }

  private firstSettings(options: WindowOptions): LoadSettings {
    const { appVersion, resourcePath, configDirPath, devMode, safeMode } = this.surroundings;
    const settings: LoadSettings = {
      ...options,
      windowType: this.windowType,
      appVersion,
      resourcePath,
      configDirPath,
      devMode,
      safeMode,
      ...(isFirstWindow && { shellLoadTime: Math.round(performance.now()) }),
    };
    isFirstWindow = false;
    return settings;
  }

  private listen() {
    const window = this.hostWindow;
    window.on('close', event => this.surroundings.closing(this, event));
    window.on('focus', () => window.send('browser-window-focus'));
    window.on('blur', () => window.send('browser-window-blur'));
    window.on('hide', () => window.send('browser-window-hide'));
    window.on('show', () => {
      this.hasBeenShown = true;
      window.send('browser-window-show');
    });
    askAboutBrokenPage(this, this.surroundings);
  }
}

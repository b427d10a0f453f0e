/**
 * What the desktop host puts into every product window before any of the page's scripts run.
 * Only the modules of this folder touch it; the rest of the client asks the platform bridges.
 */
export interface PageHost {
  readonly boot: HostBoot;
  /** Copies that the main process keeps up to date, for questions that cannot wait. */
  readonly state: HostState;
  /** One way, in order with everything else this window sends. */
  send(channel: string, ...args: unknown[]): void;
  /** Blocks the page until the main process has answered. */
  sendSync(channel: string, ...args: unknown[]): unknown;
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  /** Returns the function that ends the subscription. */
  on(channel: string, listener: (...args: unknown[]) => void): () => void;
  /** Where a chosen, dropped or pasted file lies; "" for one that a script made. */
  pathOfFile(file: File): Promise<string>;
  /** The other way round. Rejects for what pages may not have, and where there is no file. */
  fileAt(path: string): Promise<File>;
  /** Runs in whatever frame has the focus, message frames included. */
  edit(command: EditingCommand): void;
  /**
   * Asked before the page goes. The callback returns true when nothing would be lost, or false and
   * calls `done` later; it may be asked again. Returns the function that ends the registration.
   */
  onPrepareUnload(callback: PrepareUnload): () => void;
  /** What this page has just asked for, until the main process reports the outcome. */
  expectWindowState(change: Partial<WindowState>): void;
}

export type PrepareUnload = (done: () => void) => boolean;

export type EditingCommand =
  'copy' | 'cut' | 'paste' | 'pasteAndMatchStyle' | 'selectAll' | 'undo' | 'redo';

/** The facts of one page load. They never change until the page loads again. */
export interface HostBoot {
  readonly windowId: number;
  readonly platform: 'darwin' | 'win32' | 'linux';
  readonly arch: string;
  readonly hostName: string;
  readonly systemLocale: string;
  /** Whose dates the person has chosen, such as "FR"; empty where the desktop names none. */
  readonly countryOfDates: string;
  readonly paths: { readonly temp: string };
  /** Only the variables that the client documents, never the whole environment. */
  readonly environment: Readonly<Record<string, string>>;
  /** What this window is; see `LoadSettings`. */
  readonly loadSettings: Readonly<Record<string, unknown>>;
  /** What the main process adds: settings, texts, packages, styles, keymaps. */
  readonly app: Readonly<Record<string, unknown>>;
}

export interface HostState {
  readonly window: WindowState;
  readonly openWindowKeys: readonly string[];
  readonly openWindowCount: number;
  readonly isQuitting: boolean;
  readonly screens: readonly ScreenArea[];
  /** Further copies that the main process publishes by name. */
  readonly published: Readonly<Record<string, unknown>>;
}

export interface WindowState {
  readonly bounds: Rectangle;
  /** Where it goes back to from full screen, maximised or minimised. */
  readonly normalBounds: Rectangle;
  readonly minimumSize: { readonly width: number; readonly height: number };
  readonly isVisible: boolean;
  readonly isFocused: boolean;
  readonly isMinimized: boolean;
  readonly isMaximized: boolean;
  readonly isFullScreen: boolean;
  readonly isResizable: boolean;
  /** Whether the desktop draws a title bar. Without one the page shows its own controls. */
  readonly hasFrame: boolean;
}

export interface ScreenArea {
  readonly bounds: Rectangle;
  readonly workArea: Rectangle;
  readonly isPrimary: boolean;
}

export interface Rectangle {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

declare global {
  interface Window {
    /** Absent in the browser build. */
    readonly quenbyHost?: PageHost;
  }
}

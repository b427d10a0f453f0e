import type { EventEmitter } from 'node:events';
import type {
  MessageBoxAnswer,
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
} from '../app/src/platform/dialog-options';
import type { HostState, Rectangle, ScreenArea } from '../app/src/platform/host-page';
import type {
  EngineLineName,
  EngineOptions,
  EngineOutcome,
} from '../app/src/platform/host-requests';
import type { HeadStart } from './head-start';
import type { AuxiliaryWindowOptions } from './windows';

/**
 * What the desktop host offers the main process. The host holds mechanisms: Chromium, windows,
 * messages, dialogs, files, secrets. Which window opens, when it may close and what a page may ask
 * is decided by its caller, `app/src/browser`.
 */
export interface DesktopHost extends EventEmitter<HostEvents> {
  /**
   * Takes the lock, opens the display, starts Chromium; resolves when windows can be opened.
   *
   * @param prepare work that needs no window: it begins as soon as the configuration directory is ours
   */
  start(prepare?: () => void): Promise<void>;
  /** Closes every window with its unload protocol, then ends. A page that needs time stops it. */
  quit(): void;
  /** Ends at once, without asking any page. */
  exit(status?: number): void;
  /** Arranges for a new process behind the end of this one; callers then quit. */
  relaunch(args: readonly string[]): void;
  readonly isQuitting: boolean;
  /** Where a browser-test tool can attach, when a developer build was asked for it. */
  readonly debuggingPort: number | undefined;

  createWindow(options: HostWindowOptions): HostWindow;
  /** Shows a page that has no part in the client, such as a notice while it starts. */
  createAuxiliaryWindow(options: AuxiliaryWindowOptions): HostWindow;
  readonly windows: readonly HostWindow[];
  readonly focusedWindow: HostWindow | null;
  /** The window on the screen closest to a rectangle, and so on: kept current by the host. */
  readonly screens: readonly ScreenArea[];

  /** Answers one-way messages and requests of product windows; nobody else is heard. */
  onPage(channel: string, handler: PageHandler): void;
  /** Answers synchronous calls of product windows. Must answer without awaiting anything. */
  onPageSync(channel: string, handler: PageHandler): void;
  /** Changes what every page knows of the program, such as the keys of its open windows. */
  share(change: Partial<SharedState>): void;
  /** Changes a value in the `published` part of every page's state. */
  publish(name: string, value: unknown): void;

  /**
   * Files below `prefix` on the pages' origin. Any local program can read "public" ones; the
   * person's own are for "pages".
   */
  serve(prefix: string, handler: FileHandler, readers: 'public' | 'pages'): void;
  /** Files for message frames: `quenby://<host>/<path>`. */
  serveScheme(host: string | '*', handler: FileHandler): void;

  readonly dialogs: HostDialogs;
  readonly shell: HostShell;
  readonly secrets: HostSecrets;
  readonly clipboard: HostClipboard;
  readonly notifications: HostNotifications;
  readonly appearance: HostAppearance;
  /** For the desktop's tray, wherever that is. Whoever made it keeps it. */
  createTrayIcon(options: TrayIconOptions): HostTrayIcon;
  /** Only macOS has one. */
  readonly dock?: HostDock;
  /** That of Windows. */
  readonly taskbar?: HostTaskbar;
  readonly files: HostFiles;
  readonly database: HostDatabase;
  readonly engines: HostEngines;
}

export type HostEvents = {
  ready: [];
  /** Somebody started the program again: its arguments, and the directory they are meant in. */
  'second-instance': [argv: string[], workingDirectory: string];
  /** The person logs out, and the desktop waits for our end. Where nobody listens, the program quits. */
  'session-ends': [];
  'before-quit': [];
  'window-all-closed': [];
  /** Chromium broke down and runs again. All windows have closed, without asking anybody: these. */
  'windows-lost': [windows: readonly HostWindow[]];
  'will-exit': [];
};

/** What all windows know alike. */
export type SharedState = Omit<HostState, 'window' | 'screens' | 'isQuitting' | 'published'>;

export interface HostOptions {
  readonly configDirPath: string;
  readonly resourcePath: string;
  readonly isDeveloperBuild: boolean;
  /** It starts without a window in sight. */
  readonly background?: boolean;
  /** Refuses a second start on the same configuration directory. */
  readonly singleInstance: boolean;
  /** The header of every page; the same text stands in the page itself. */
  readonly contentSecurityPolicy: string;
  /** Asked at every page load, while the page waits: must not await anything. */
  bootFacts(window: HostWindow): Record<string, unknown>;
  log(message: string, error?: unknown): void;
  /** Milliseconds after which a page that says nothing counts as not responding. */
  readonly timeToAnswer?: number;
  /** The file in which the desktop finds our name and icon. */
  readonly desktopName?: string;
  /** Gives a text of the host's own windows, such as the file chooser, in the person's language. */
  translate?(text: string): string;
  /** The environment variables that pages may read. */
  readonly pageEnvironment?: Readonly<Record<string, string>>;
  /** What the caller has begun with already. */
  readonly headStart?: HeadStart;
  /** Instead of ending this process: for tests, which outlive the host. */
  endProcess?(status: number): void;
}

export interface HostWindowOptions {
  readonly title?: string;
  readonly width: number;
  readonly height: number;
  readonly bounds?: Rectangle;
  readonly frame?: boolean;
  readonly resizable?: boolean;
  readonly backgroundColor?: string;
  /** At the end of the program its page is asked only when all others have handed it their work. */
  readonly closesLast?: boolean;
  readonly loadSettings: Readonly<Record<string, unknown>>;
  /** The only part of the load settings that the page's address shows. */
  readonly windowKey: string;
}

/** A product window. It is created hidden and fully alive. */
export interface HostWindow extends EventEmitter<HostWindowEvents> {
  readonly id: number;
  readonly state: HostState['window'];
  readonly isDestroyed: boolean;
  loadSettings: Readonly<Record<string, unknown>>;

  show(): void;
  hide(): void;
  focus(): void;
  minimize(): void;
  maximize(): void;
  unmaximize(): void;
  restore(): void;
  setFullScreen(full: boolean): void;
  setBounds(bounds: Partial<Rectangle>): void;
  setMinimumSize(width: number, height: number): void;
  setResizable(resizable: boolean): void;
  setTitle(title: string): void;
  center(): void;

  /** A message to the page. Dropped when the page has gone. */
  send(channel: string, ...args: unknown[]): void;
  reload(): void;
  /** Asks the close rules, then the page, then closes. */
  close(): void;
  /** Closes without asking anyone. */
  destroy(): void;
  /** What its page shows now, as PNG. */
  capture(): Promise<Uint8Array>;
  openDevTools(): void;
  toggleDevTools(): void;
}

export type HostWindowEvents = {
  /** Its document is there, though the client in it may still be booting. */
  'page-loaded': [];
  /** A close was asked for. Whoever calls `preventDefault` keeps the window, and its page unasked. */
  close: [event: { preventDefault(): void }];
  closed: [];
  focus: [];
  blur: [];
  show: [];
  hide: [];
  'enter-full-screen': [];
  'leave-full-screen': [];
  unresponsive: [];
  responsive: [];
  /** The page's process ended; "killed" when somebody outside did it. */
  'page-gone': [reason: 'killed' | 'crashed'];
};

export type PageHandler = (window: HostWindow, ...args: any[]) => unknown;

export type FileHandler = (path: string) => Promise<ServedFile | null> | ServedFile | null;

export interface ServedFile {
  readonly contentType: string;
  /** A file to stream, or the bytes themselves. */
  readonly body: { readonly file: string } | Uint8Array | string;
  /** For a page that may do something else than all others. */
  readonly contentSecurityPolicy?: string;
  /** What a page needs first, in the form of the header "Link". */
  readonly links?: readonly string[];
}

export interface HostDialogs {
  /**
   * Resolves with the button's index; closing the box counts as `cancelId`. So does `until`, for questions that may
   * settle themselves.
   */
  messageBox(
    options: MessageBoxOptions,
    parent?: HostWindow,
    until?: AbortSignal,
  ): Promise<MessageBoxAnswer>;
  open(options: OpenDialogOptions, parent?: HostWindow): Promise<string[]>;
  save(
    options: SaveDialogOptions,
    parent?: HostWindow,
    isDark?: boolean,
  ): Promise<string | undefined>;
}

export interface HostShell {
  /** Rejects when the system cannot open the address. */
  openExternal(url: string, options?: { activate?: boolean }): Promise<void>;
  /** Empty text, or why not. Never rejects. */
  openPath(path: string): Promise<string>;
  showItemInFolder(path: string): void;
}

export interface HostSecrets {
  /** Whether the desktop offers a secret service that answers. */
  isAvailable(): Promise<boolean>;
  encrypt(text: string): Promise<Uint8Array>;
  /** Rejects with `OtherKey` when the keyring is open, and its key is not the one. */
  decrypt(bytes: Uint8Array): Promise<string>;
}

export interface HostClipboard {
  /** On behalf of a window, which need not have the focus. */
  writeText(window: HostWindow, text: string): Promise<void>;
  /** A picture given as a `data:` address takes the place of everything on the clipboard. */
  writeImage(window: HostWindow, address: string): Promise<void>;
  /** What a click with the middle button inserts. */
  writeSelection(text: string): void;
}

export interface HostNotifications {
  /** Resolves with null when the desktop has no place for notifications now. */
  show(options: NotificationOptions, events: NotificationEvents): Promise<{ close(): void } | null>;
  /** Whether the person wants quiet; undefined when the notification service doesn't say. */
  isInhibited(): Promise<boolean | undefined>;
}

/** Always silent: the client plays its own sounds. */
export interface NotificationOptions {
  readonly title: string;
  readonly body: string;
  /** The path of a picture. */
  readonly icon?: string;
  /** Linux only, like the time. */
  readonly urgency?: 'low' | 'normal' | 'critical';
  readonly timeoutType?: 'default' | 'never';
  /** For the last words of a program that ends: nobody could answer a click on them any more. */
  readonly outlivesProgram?: boolean;
  /** macOS only, like the reply field and the buttons. */
  readonly subtitle?: string;
  readonly hasReply?: boolean;
  readonly replyPlaceholder?: string;
  readonly actions?: readonly NotificationButton[];
  /** Windows only: the document that describes all of it. */
  readonly toastXml?: string;
}

export interface NotificationButton {
  readonly type: 'button';
  readonly text: string;
}

export interface NotificationEvents {
  clicked(): void;
  /** Always the last one. */
  closed(): void;
  replied(text: string): void;
  /** The button at this place in `actions`. */
  pressed(index: number): void;
  failed(error: unknown): void;
}

/** The colours that the person has chosen for the whole desktop. */
export interface HostAppearance extends EventEmitter<HostAppearanceEvents> {
  /** As the system writes it; null where there is none. */
  readonly accentColor: string | null;
  readonly isDark: boolean;
}

export type HostAppearanceEvents = { change: [] };

export interface TrayIconOptions {
  /** None for an empty picture. */
  readonly imagePath: string | null;
  readonly toolTip: string;
  readonly menu: readonly TrayMenuItem[];
  clicked(): void;
}

export type TrayMenuItem = 'separator' | { readonly label: string; click(): void };

export interface HostTrayIcon {
  /** Whether the person finds it now. Not every desktop has a place for such icons. */
  readonly isShown: boolean;
  setImage(path: string): void;
  setToolTip(text: string): void;
  /** Absent on Linux, where an icon stays until the program ends. */
  destroy?(): void;
}

export interface HostDock {
  /** The text on the program's icon; empty for none. */
  setBadge(text: string): void;
}

export interface HostTaskbar {
  /** What the menu of the program's button offers. */
  setTasks(tasks: readonly TaskbarTask[]): void;
  /** A small picture on the button of a window. */
  setOverlay(window: HostWindow, overlay: TaskbarOverlay | null): void;
  flash(window: HostWindow, isFlashing: boolean): void;
}

export type TaskbarTask =
  | 'separator'
  | {
      readonly title: string;
      readonly description: string;
      readonly program: string;
      readonly argument: string;
      readonly iconPath: string;
      readonly iconIndex: number;
    };

export interface TaskbarOverlay {
  readonly width: number;
  readonly height: number;
  /** Blue, green, red and alpha for each. */
  readonly pixels: Uint8Array;
  /** For whoever cannot see the picture. */
  readonly description: string;
}

export interface HostFiles {
  /** Opens a file or folder to the pages: one that the person chose, dropped or named at start. */
  allow(path: string): void;
  /** The path in its plain form. Throws for files that pages may not write. */
  checkWriting(path: string): string;
  /** Shows a file in a window of its own, in which no script runs. Fails for files closed to pages. */
  show(path: string, title: string): Promise<void>;
  /**
   * Shows a page of ours, and the files beside it, in a window that can print it. When its script calls
   * `printToPDF`, the page is handed on to be saved. Fails for files closed to pages.
   */
  print(pagePath: string, title: string, save: SavePDF): void;
}

export type SavePDF = (window: HostWindow, render: () => Promise<Uint8Array>) => Promise<void>;

export interface HostDatabase {
  /** Has the next window find a reader that runs already. Once the database is up to date. */
  prepare(): void;
  /** To be awaited before the database files are deleted. Nothing reads them afterwards. */
  close(): Promise<void>;
}

export type EngineMode = 'sync' | 'test' | 'migrate' | 'reset';

export type MigrationOptions = Pick<EngineOptions, 'identityServer' | 'isVerbose'>;

export interface HostEngines {
  /** Rejects only when the engine cannot be started: its error names "spawn" and the reason. */
  run(
    mode: 'migrate',
    options: MigrationOptions,
    observer?: { onOutput?(text: string): void },
  ): Promise<EngineOutcome>;
  /** What an engine has said to a page. Can be had once, and nothing from before it afterwards. */
  takeLine(line: EngineLineName): string | undefined;
  /**
   * Stops every engine and waits for its end. To be awaited before the database is deleted; no
   * further engine is started.
   */
  endAll(): Promise<void>;
}

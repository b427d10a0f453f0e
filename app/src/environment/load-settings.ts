import type { Rectangle } from '../platform/host-page';

/** What the main process tells a page about its window, before any of the page's code runs. */
export interface LoadSettings extends WindowOptions {
  readonly windowType: string;
  readonly devMode: boolean;
  readonly safeMode: boolean;
  readonly resourcePath: string;
  readonly configDirPath: string;
  readonly appVersion: string;
  /** Milliseconds from the start of the main process to its first window. */
  readonly shellLoadTime?: number;
  /** The window runs the specs of packages. */
  readonly isSpec?: boolean;
}

/** What a window is asked for with. */
export interface WindowOptions {
  /** Names the window: there is one at most with each key. */
  readonly windowKey?: string;
  /** Decides which packages its page activates. */
  readonly windowType?: string;
  /** For the page's toolbar and the list of windows; false shows none. */
  readonly title?: string | false;
  /** Data for the page, such as a composer's draft. */
  readonly windowProps?: Readonly<Record<string, unknown>>;
  readonly mainWindow?: boolean;
  /** Closing it only hides it. */
  readonly neverClose?: boolean;
  /** Its page shows the window itself, when there is something to see. */
  readonly hidden?: boolean;
  readonly initializeInBackground?: boolean;
  /** The desktop's own frame and title bar. */
  readonly frame?: boolean;
  /** The page draws a toolbar with title, window controls and menu button. */
  readonly toolbar?: boolean;
  readonly autoHideMenuBar?: boolean;
  readonly resizable?: boolean;
  readonly width?: number;
  readonly height?: number;
  readonly bounds?: Rectangle;
  readonly bootstrapScript?: BootstrapScript;
}

/** How a page begins: as the main window, or as one that may take over another purpose later. */
export type BootstrapScript = 'window-bootstrap' | 'secondary-window-bootstrap';

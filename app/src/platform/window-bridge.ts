import { tellApplication, type PrintNames } from './application-requests';
import { isBrowser } from './current-platform';
import { changeWindow, windowState } from './host-window';
import { noBrowserForm } from './missing-operations';

/** The window that the page is in. */
export interface WindowBridge {
  setTitle(title: string): void;
  /** As its close button does: a page with unsaved work is asked first. */
  close(): void;
  minimize(): void;
  maximize(): void;
  unmaximize(): void;
  setFullScreen(full: boolean): void;
  isMaximized(): boolean;
  isFullScreen(): boolean;
  isFocused(): boolean;
  focus(): void;
  /** How far below the window's top its dialogs begin, on systems that attach them there. */
  setSheetOffset(offset: number): void;
  /** Shows a file in a window of its own, in which no script runs. */
  openFileViewer(filepath: string, title: string): void;
  /** Shows a page of ours, and the files beside it, in a window that can print it. */
  openPrintWindow(pagePath: string, names: PrintNames): void;
}

const hostWindow: WindowBridge = {
  setTitle(title) {
    // The desktop would show the page's address instead of an empty title.
    document.title = title || 'Quenby';
  },
  close: () => tellApplication('window:close'),
  minimize: () => changeWindow({ isMinimized: true }),
  maximize: () => changeWindow({ isMaximized: true }),
  unmaximize: () => changeWindow({ isMaximized: false }),
  setFullScreen: isFullScreen => changeWindow({ isFullScreen }),
  isMaximized: () => windowState().isMaximized,
  isFullScreen: () => windowState().isFullScreen,
  isFocused: () => windowState().isFocused,
  focus: () => tellApplication('window:focus'),
  setSheetOffset() {},
  openFileViewer: (filepath, title) => tellApplication('window:open-file-viewer', filepath, title),
  openPrintWindow: (pagePath, names) =>
    tellApplication('window:open-print-window', pagePath, names),
};

const webWindow: WindowBridge = {
  setTitle(title) {
    document.title = title;
  },
  close() {},
  minimize() {},
  maximize() {},
  unmaximize() {},
  setFullScreen() {},
  isMaximized: () => false,
  isFullScreen: () => false,
  isFocused: () => document.hasFocus(),
  focus: () => window.focus(),
  setSheetOffset() {},
  openFileViewer: () => noBrowserForm('openFileViewer'),
  openPrintWindow: () => noBrowserForm('openPrintWindow'),
};

export const windowBridge: WindowBridge = isBrowser() ? webWindow : hostWindow;

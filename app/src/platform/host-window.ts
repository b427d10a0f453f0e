import { tellApplication, type WindowChange } from './application-requests';
import { hostOfWindow } from './current-platform';
import type { WindowState } from './host-page';

/** The page's own window on the desktop. */
export function windowState(): WindowState {
  return hostOfWindow()!.state.window;
}

/** The change is part of the window's state when this returns, and takes place a moment later. */
export function changeWindow(change: WindowChange): void {
  const bounds = { ...windowState().bounds, ...change.bounds };
  hostOfWindow()!.expectWindowState({ ...change, bounds });
  tellApplication('window:change', change);
}

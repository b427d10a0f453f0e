import { hostOfWindow, isBrowser } from './current-platform';
import type { Rectangle, ScreenArea } from './host-page';
import { withoutBrowserForm } from './missing-operations';
import { screenOf } from './screen-of';

export interface ScreenBridge {
  /** What the main screen has for windows, beside its panels, and where that lies. */
  getPrimaryDisplayWorkAreaSize(): Rectangle;
  /** The screen that shows most of a rectangle, or the main one when none does. */
  getDisplayMatching(rectangle: Rectangle): ScreenArea;
}

const screens = () => hostOfWindow()!.state.screens;

const hostScreen: ScreenBridge = {
  getPrimaryDisplayWorkAreaSize: () =>
    (screens().find(screen => screen.isPrimary) ?? screens()[0]!).workArea,
  getDisplayMatching: rectangle => screenOf(screens(), rectangle)!,
};

export const screenBridge: ScreenBridge = isBrowser() ? withoutBrowserForm(hostScreen) : hostScreen;

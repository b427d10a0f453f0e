import { hostOfWindow, isBrowser } from './current-platform';
import type { Rectangle, ScreenArea } from './host-page';
import { withoutBrowserForm } from './missing-operations';
import { screenOf } from './screen-of';

export interface ScreenBridge {
  /** What the main screen has for windows, beside its panels. */
  getPrimaryDisplayWorkAreaSize(): { readonly width: number; readonly height: number };
  /** The screen that shows most of a rectangle, or the main one when none does. */
  getDisplayMatching(rectangle: Rectangle): ScreenArea;
}

const screens = () => hostOfWindow()!.state.screens;

const hostScreen: ScreenBridge = {
  getPrimaryDisplayWorkAreaSize() {
    const { width, height } = (screens().find(screen => screen.isPrimary) ?? screens()[0]!)
      .workArea;
    return { width, height };
  },
  getDisplayMatching: rectangle => screenOf(screens(), rectangle)!,
};

export const screenBridge: ScreenBridge = isBrowser() ? withoutBrowserForm(hostScreen) : hostScreen;

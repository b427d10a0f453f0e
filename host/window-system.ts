import type { EventEmitter } from 'node:events';
import type { Rectangle, WindowState } from '../app/src/platform/host-page';
import type { Point, WindowEdge } from './window-edge';

/** What the desktop itself does with windows. One implementation for each kind of desktop. */
export interface WindowSystem extends EventEmitter<WindowSystemEvents> {
  /** Pixels of the screen for each pixel of a page. Sizes here are those that pages know. */
  scale: number;
  /**
   * Takes the next window that a process opens out of sight, before anybody has seen it. To be called
   * before that window is asked for, and for one window at a time.
   */
  catchNextWindow(processId: number): Promise<NativeWindow>;
  /** Makes it what a click with the middle button inserts. */
  selectText(text: string): void;
  close(): void;
}

export type WindowSystemEvents = {
  'screens-changed': [];
  /** The desktop has gone, and every window with it. */
  lost: [];
};

/** A window outside of Chromium's knowledge: its frame, place and state on the desktop. */
export interface NativeWindow extends EventEmitter<NativeWindowEvents> {
  readonly state: NativeWindowState;
  /** Puts it on the desktop where it was, and as it was: maximised, for example. */
  show(): void;
  /** Takes it off the desktop. Its page goes on drawing. */
  hide(): void;
  focus(): void;
  minimize(): void;
  restore(): void;
  setMaximized(maximized: boolean): void;
  setFullScreen(full: boolean): void;
  /** The position is that of the frame, the size that of the page: what is read can be written back. */
  setBounds(bounds: Partial<Rectangle>): void;
  setSizeLimits(limits: SizeLimits): void;
  setFrame(frame: boolean): void;
  /** Keeps it in front of another window, as a question about what is shown there. */
  setParent(parent: NativeWindow): void;
  /**
   * Moves or resizes the window with the pointer, for as long as its button is down.
   *
   * @param press where the button went down
   */
  followPointer(edge: WindowEdge | null, press: Point): Promise<void>;
}

export type NativeWindowState = Pick<
  WindowState,
  'bounds' | 'normalBounds' | 'isFocused' | 'isMinimized' | 'isMaximized' | 'isFullScreen'
>;

export type NativeWindowEvents = {
  /** Something in `state` is different now. */
  change: [];
};

export interface SizeLimits {
  readonly minimum: { readonly width: number; readonly height: number };
  readonly isResizable: boolean;
}

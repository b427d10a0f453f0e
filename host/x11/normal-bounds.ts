import { isSameRectangle } from './rectangles';
import type { Rectangle } from '../../app/src/platform/host-page';

/** Milliseconds within which the window manager has done all that belongs to one change. */
export const MOMENT = 300;

/** Where a window goes back to from full screen, maximised or minimised. */
export class NormalBounds {
  private former: { readonly bounds: Rectangle; readonly until: number };

  constructor(public current: Rectangle) {
    this.former = { bounds: current, until: -Infinity };
  }

  /** Takes over what is seen on the desktop. */
  learn(bounds: Rectangle, isNormal: boolean) {
    const now = performance.now();
    const isRecent = now - this.former.until < MOMENT;
    if (!isNormal) {
      // The size changed a moment before we heard why.
      if (isRecent) this.current = this.former.bounds;
      this.former = { bounds: this.current, until: -Infinity };
    } else if (!isSameRectangle(bounds, this.current)) {
      if (!isRecent) this.former = { bounds: this.current, until: now };
      this.current = bounds;
    }
  }
}

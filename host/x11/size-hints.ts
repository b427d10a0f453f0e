import type { Rectangle } from '../../app/src/platform/host-page';
import type { SizeLimits } from '../window-system';

const POSITION_CHOSEN = 1 << 0;
const SIZE_CHOSEN = 1 << 1;
const HAS_MINIMUM = 1 << 4;
const HAS_MAXIMUM = 1 << 5;
const HAS_GRAVITY = 1 << 9;
/** Positions are meant for the upper left corner of the frame. */
const NORTH_WEST = 1;

/** What the window manager has to know about a window's size, as the property `WM_NORMAL_HINTS`. */
export function sizeHints(
  { width, height }: Rectangle,
  { minimum, isResizable }: SizeLimits,
): number[] {
  const least = isResizable ? minimum : { width, height };
  const most = isResizable ? { width: 0, height: 0 } : { width, height };
  const flags =
    POSITION_CHOSEN | SIZE_CHOSEN | HAS_MINIMUM | HAS_GRAVITY | (isResizable ? 0 : HAS_MAXIMUM);
  const unused = [0, 0, 0, 0];
  const increments = [0, 0];
  const aspects = [0, 0, 0, 0];
  const base = [0, 0];
  return [
    flags,
    ...unused,
    ...[least.width, least.height],
    ...[most.width, most.height],
    ...increments,
    ...aspects,
    ...base,
    NORTH_WEST,
  ];
}

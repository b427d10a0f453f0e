import type { Rectangle, ScreenArea } from '../app/src/platform/host-page';
import { screenOf, sharedArea } from '../app/src/platform/screen-of';

/** Somebody may want a window to stand over the edge a little. */
const LEAST_PART_IN_SIGHT = 0.75;

/**
 * The same place, or one inside another screen when the one that it was on is gone.
 *
 * @param leastPart of the window that has to be in sight already for it to stay
 */
export function inSight(
  screens: readonly ScreenArea[],
  rectangle: Rectangle,
  leastPart = LEAST_PART_IN_SIGHT,
): Rectangle {
  const area = screenOf(screens, rectangle)?.workArea;
  const shown = screens.reduce((sum, { bounds }) => sum + sharedArea(bounds, rectangle), 0);
  if (!area || shown >= leastPart * rectangle.width * rectangle.height) return rectangle;
  const width = Math.min(rectangle.width, area.width);
  const height = Math.min(rectangle.height, area.height);
  return {
    x: placedWithin(area.x, area.width, rectangle.x, width),
    y: placedWithin(area.y, area.height, rectangle.y, height),
    width,
    height,
  };
}

/** The same size in the middle of its screen or of another window, clear of panels. */
export function centredOn(
  screens: readonly ScreenArea[],
  rectangle: Rectangle,
  over?: Rectangle,
): Rectangle {
  const area = screenOf(screens, rectangle)?.workArea;
  if (!area) return rectangle;
  const { width, height } = rectangle;
  const middle = over ?? area;
  return {
    x: placedWithin(area.x, area.width, middle.x + (middle.width - width) / 2, width),
    y: placedWithin(area.y, area.height, middle.y + (middle.height - height) / 2, height),
    width,
    height,
  };
}

/** Of what is too large the beginning shows: there are the toolbar and the title. */
function placedWithin(start: number, room: number, position: number, length: number): number {
  return Math.round(Math.max(start, Math.min(position, start + room - length)));
}

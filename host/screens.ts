import type { Rectangle, ScreenArea } from '../app/src/platform/host-page';
import { screenOf, sharedArea } from '../app/src/platform/screen-of';

/** Somebody may want a window to stand over the edge a little. */
const LEAST_PART_IN_SIGHT = 0.75;
/** The title of the window behind can be read, and taken hold of. */
const STEP_ASIDE = 24;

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

/** The same size a little lower and to the right, for as long as another window would vanish behind it. */
export function besideOthers(
  screens: readonly ScreenArea[],
  rectangle: Rectangle,
  others: readonly Rectangle[],
): Rectangle {
  const area = screenOf(screens, rectangle)?.workArea;
  const covers =
    ({ x, y }: Rectangle) =>
    (other: Rectangle) =>
      Math.abs(other.x - x) < STEP_ASIDE && Math.abs(other.y - y) < STEP_ASIDE;
  let place = rectangle;
  for (let steps = 0; steps < others.length && others.some(covers(place)); steps++) {
    place = { ...place, x: place.x + STEP_ASIDE, y: place.y + STEP_ASIDE };
    // At the end of the screen the row begins anew in its first corner.
    const isInside = !area || sharedArea(area, place) === place.width * place.height;
    if (!isInside) place = { ...place, x: area.x, y: area.y };
  }
  return place;
}

/** Of what is too large the beginning shows: there are the toolbar and the title. */
function placedWithin(start: number, room: number, position: number, length: number): number {
  return Math.round(Math.max(start, Math.min(position, start + room - length)));
}

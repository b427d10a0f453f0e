import type { Rectangle, ScreenArea } from '../app/src/platform/host-page';
import { screenOf } from '../app/src/platform/screen-of';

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

import type { Rectangle, ScreenArea } from '../app/src/platform/host-page';
import { screenOf } from '../app/src/platform/screen-of';

/** The same size in the middle of its screen, clear of panels, with its toolbar in reach. */
export function centredOn(screens: readonly ScreenArea[], rectangle: Rectangle): Rectangle {
  const area = screenOf(screens, rectangle)?.workArea;
  if (!area) return rectangle;
  return {
    ...rectangle,
    x: area.x + Math.max(0, Math.round((area.width - rectangle.width) / 2)),
    y: area.y + Math.max(0, Math.round((area.height - rectangle.height) / 2)),
  };
}

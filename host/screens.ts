import type { Rectangle, ScreenArea } from '../app/src/platform/host-page';

/** The screen that shows most of a rectangle, or the main one when none does. */
export function screenOf(
  screens: readonly ScreenArea[],
  rectangle: Rectangle,
): ScreenArea | undefined {
  let best = screens.find(screen => screen.isPrimary) ?? screens[0];
  let most = 0;
  for (const screen of screens) {
    const shown = sharedArea(screen.bounds, rectangle);
    if (shown > most) [best, most] = [screen, shown];
  }
  return best;
}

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

function sharedArea(one: Rectangle, other: Rectangle): number {
  const width = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x);
  const height = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y);
  return Math.max(0, width) * Math.max(0, height);
}

import type { Rectangle, ScreenArea } from './host-page';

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

/** In square pixels. */
export function sharedArea(one: Rectangle, other: Rectangle): number {
  const width = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x);
  const height = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y);
  return Math.max(0, width) * Math.max(0, height);
}

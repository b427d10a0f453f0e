import type { Rectangle } from '../platform/host-page';

/** Where a window was, and how. */
export interface WindowDimensions extends Rectangle {
  readonly maximized?: boolean;
  readonly fullScreen?: boolean;
}

const LARGEST = { width: 1440, height: 900 };

/** Whether a window of these dimensions shows anything. What is missing makes it none. */
export function isValidDimensions(
  dimensions: Partial<WindowDimensions> | null | undefined,
): dimensions is WindowDimensions {
  const { x = NaN, y = NaN, width = NaN, height = NaN } = dimensions ?? {};
  return width > 0 && height > 0 && x + width > 0 && y + height > 0;
}

/** In the middle of the screen, and not larger than is of use. */
export function defaultDimensions(workArea: Rectangle): Rectangle {
  const width = Math.min(workArea.width, LARGEST.width);
  const height = Math.min(workArea.height, LARGEST.height);
  return {
    x: workArea.x + Math.floor((workArea.width - width) / 2),
    y: workArea.y + Math.floor((workArea.height - height) / 2),
    width,
    height,
  };
}

/** In whole pixels; anything but a number becomes the fallback. */
export function pixels(value: unknown, fallback: number): number {
  return Number.isFinite(value) ? Math.round(value as number) : fallback;
}

/*
 * Compares rectangles by value and without tolerance, since separately built objects are never
 * identical under ===.
 */
import type { Rectangle } from '../../app/src/platform/host-page';

export function isSameRectangle(one: Rectangle, other: Rectangle): boolean {
  return (
    one.x === other.x &&
    one.y === other.y &&
    one.width === other.width &&
    one.height === other.height
  );
}

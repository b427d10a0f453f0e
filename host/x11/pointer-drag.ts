import type { XPointer } from 'x11';
import type { Rectangle } from '../../app/src/platform/host-page';
import type { WindowEdge } from '../window-edge';

const LEFT_BUTTON = 1 << 8;

export const isPressed = (pointer: XPointer) => (pointer.keyMask & LEFT_BUTTON) !== 0;

/**
 * Where a window is when the pointer has moved this far since it was taken by an edge, or by its
 * toolbar (no edge). The edge across stays where it is.
 */
export function draggedBounds(
  from: Rectangle,
  edge: WindowEdge | null,
  moved: { readonly x: number; readonly y: number },
  minimum: { readonly width: number; readonly height: number },
): Rectangle {
  if (!edge) return { ...from, x: from.x + moved.x, y: from.y + moved.y };
  const [x, width] = draggedSpan(from.x, from.width, moved.x, minimum.width, {
    start: edge.includes('left'),
    end: edge.includes('right'),
  });
  const [y, height] = draggedSpan(from.y, from.height, moved.y, minimum.height, {
    start: edge.includes('top'),
    end: edge.includes('bottom'),
  });
  return { x, y, width, height };
}

function draggedSpan(
  position: number,
  length: number,
  moved: number,
  minimum: number,
  taken: { readonly start: boolean; readonly end: boolean },
): [position: number, length: number] {
  if (taken.end) return [position, Math.max(minimum, length + moved)];
  if (!taken.start) return [position, length];
  const longer = Math.max(minimum, length - moved);
  return [position + length - longer, longer];
}

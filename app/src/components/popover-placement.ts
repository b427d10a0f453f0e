import type { CSSProperties } from 'react';

export type Direction = 'up' | 'down' | 'left' | 'right';

/** In the window, in the page's own measures. */
export interface Rectangle {
  readonly top: number;
  readonly left: number;
  readonly width: number;
  readonly height: number;
}

/** From the middle of the origin's edge. */
export interface Offset {
  readonly x?: number;
  readonly y?: number;
}

export interface Placement {
  readonly direction: Direction;
  readonly offset: Offset;
}

/** By how much the panel sticks out of the window on each side; 0 or less where it does not. */
export interface Overflow {
  readonly top: number;
  readonly left: number;
  readonly bottom: number;
  readonly right: number;
}

const INVERSE = { up: 'down', down: 'up', left: 'right', right: 'left' } as const;
const GAP = 10;
/** Left free between a panel that has been moved and the window's edge. */
const MARGIN = 11.5;
/** The pointer is drawn twice as large as it is shown. */
const POINTER_ZOOM = 0.5;

export function overflowOf(panel: Pick<DOMRect, keyof Overflow>): Overflow {
  const { clientWidth, clientHeight } = document.body;
  return {
    top: -panel.top,
    left: -panel.left,
    bottom: panel.bottom - clientHeight,
    right: panel.right - clientWidth,
  };
}

export function isInWindow(overflow: Overflow): boolean {
  return Object.values(overflow).every(amount => amount <= 0);
}

/** Turns the panel to the other side when that is where it sticks out, else moves it along the edge. */
export function adjustedPlacement(direction: Direction, overflow: Overflow): Placement {
  const isHorizontal = direction === 'left' || direction === 'right';
  const along = isHorizontal
    ? moveInto(overflow.top, overflow.bottom)
    : moveInto(overflow.left, overflow.right);
  const isOutside = isHorizontal
    ? overflow.left > 0 || overflow.right > 0
    : overflow.top > 0 || overflow.bottom > 0;
  return {
    direction: isOutside ? INVERSE[direction] : direction,
    offset: along === 0 ? {} : { [isHorizontal ? 'y' : 'x']: along },
  };
}

/** A panel that has grown may have come to lie over what it points at. */
export function isBesideOrigin({ direction, offset: { x = 0, y = 0 } }: Placement): boolean {
  return direction === 'left' || direction === 'right' ? x === 0 : y === 0;
}

/** Moves a panel that sticks out of the window, and stays on its side of the origin if there is room. */
export function placementInside(
  { direction, offset: { x = 0, y = 0 } }: Placement,
  { top, left, bottom, right }: Overflow,
): Placement {
  // One that is larger than the window would stick out on the other side instead.
  const across = left + right > 0 ? 0 : moveInto(left, right);
  const along = top + bottom > 0 ? 0 : moveInto(top, bottom);
  return { direction, offset: { x: x + across, y: y + along } };
}

function moveInto(before: number, after: number): number {
  if (after > 0) return -((before > 0 ? before : after) + MARGIN);
  return before > 0 ? before + MARGIN : 0;
}

/** Where the parts of the popover stand: the container at the origin, the others within it. */
export function stylesFor(
  { direction, offset: { x = 0, y = 0 } }: Placement,
  { top, left, width, height }: Rectangle,
): { container: CSSProperties; panel: CSSProperties; pointer: CSSProperties } {
  const besideX = { left: width / 2, transform: `translate(calc(-50% + ${x}px), ${y}px)` };
  const besideY = { top: height / 2, transform: `translate(${x}px, calc(-50% + ${y}px))` };
  const pointer = { zoom: POINTER_ZOOM };
  // Without `left` it would stand on the other side where the language runs from right to left.
  const atSide = { top: height, left: 0 };
  switch (direction) {
    case 'up':
      return {
        container: { top, left, width },
        panel: { ...besideX, bottom: GAP },
        pointer: { ...pointer, left: width, transform: 'translate(-50%, -100%)' },
      };
    case 'down':
      return {
        container: { top: top + height, left, width },
        panel: { ...besideX, top: GAP },
        pointer: { ...pointer, left: width, transform: 'translateX(-50%) scaleY(-1)' },
      };
    case 'left':
      return {
        container: { top, left, height },
        panel: { ...besideY, right: GAP },
        pointer: {
          ...pointer,
          ...atSide,
          transform: 'translate(calc(13px - 100%), -50%) rotate(270deg)',
        },
      };
    case 'right':
      return {
        container: { top, left: left + width, height },
        panel: { ...besideY, left: GAP },
        pointer: { ...pointer, ...atSide, transform: 'translate(-12px, -50%) rotate(90deg)' },
      };
    default:
      return { container: {}, panel: {}, pointer };
  }
}

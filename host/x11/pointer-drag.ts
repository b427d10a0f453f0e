import type { Rectangle } from '../../app/src/platform/host-page';
import type { Point, WindowEdge } from '../window-edge';
import type { XConnection } from './connection';
import { isSameRectangle } from './rectangles';
import type { X11Window } from './window';

const LEFT_BUTTON = 1 << 8;

/** Pixels that a press on the toolbar may shake before it means a drag. */
const PULL_LOOSE = 8;

/** Takes a window along while the button is down, held by an edge or as a whole. */
export async function dragWithPointer(
  window: X11Window,
  connection: XConnection,
  scale: number,
  edge: WindowEdge | null,
  press: Point,
) {
  const pointer = () => pointerWhilePressed(connection, scale);
  // Where Chromium holds the pointer itself, as with X11 alone, the desktop cannot have it.
  if (!edge && process.env.WAYLAND_DISPLAY) return handOver(window, pointer(), press);
  const from = window.state.isMaximized
    ? await pullLoose(window, pointer(), press)
    : window.state.bounds;
  for await (const { x, y } of pointer()) {
    const moved = { x: x - press.x, y: y - press.y };
    const bounds = draggedBounds(from, edge, moved, window.limits.minimum);
    if (isSameRectangle(bounds, window.state.bounds)) continue;
    window.setBounds(edge ? bounds : { x: bounds.x, y: bounds.y });
  }
}

/** A desktop that moves the window itself can lay it to a half of the screen at the edge. */
async function handOver(window: X11Window, pointer: AsyncIterable<Point>, press: Point) {
  for await (const point of pointer) {
    if (isLoose(point, press)) return window.moveByDesktop(press);
  }
}

/** A maximised window gets its normal size when it is dragged, and stays below the pointer. */
async function pullLoose(
  window: X11Window,
  pointer: AsyncIterable<Point>,
  press: Point,
): Promise<Rectangle> {
  for await (const { x, y } of pointer) {
    if (!isLoose({ x, y }, press)) continue;
    const { bounds } = window.state;
    const { width, height } = window.normalBounds;
    const part = (press.x - bounds.x) / bounds.width;
    const loose = { x: Math.round(press.x - part * width), y: bounds.y, width, height };
    window.returnToNormal(loose);
    return loose;
  }
  return window.state.bounds;
}

function isLoose({ x, y }: Point, press: Point): boolean {
  return Math.hypot(x - press.x, y - press.y) >= PULL_LOOSE;
}

async function* pointerWhilePressed(connection: XConnection, scale: number): AsyncGenerator<Point> {
  for (;;) {
    const { rootX, rootY, keyMask } = await connection.pointer();
    if (!(keyMask & LEFT_BUTTON)) return;
    yield { x: Math.round(rootX / scale), y: Math.round(rootY / scale) };
    await new Promise(done => setTimeout(done, 8));
  }
}

/**
 * Where a window is when the pointer has moved this far since it was taken by an edge, or by its
 * toolbar (no edge). The edge across stays where it is.
 */
function draggedBounds(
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

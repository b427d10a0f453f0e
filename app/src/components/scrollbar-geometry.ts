/** All in pixels. */
export interface ScrollExtent {
  /** Of the content. */
  readonly totalHeight: number;
  /** Of the part that is in view. */
  readonly viewportHeight: number;
  readonly viewportScrollTop: number;
}

/** Small enough for short tracks, large enough to be hit. */
const LEAST_HANDLE_HEIGHT = 40;

/** How long the handle of a scroll bar is, and where on its track it stands. */
export function handleGeometry(extent: ScrollExtent, trackHeight: number) {
  const { totalHeight, viewportHeight, viewportScrollTop } = extent;
  if (totalHeight === 0) return { height: 0, top: 0 };
  const share = (trackHeight / totalHeight) * trackHeight;
  const height = Math.min(totalHeight, Math.max(LEAST_HANDLE_HEIGHT, share));
  const scrollable = totalHeight - viewportHeight;
  if (scrollable <= 0) return { height, top: 0 };
  return { height, top: Math.floor((viewportScrollTop / scrollable) * (trackHeight - height)) };
}

/**
 * How much larger the page is drawn than its own measures say. The pointer's place and the rectangles of
 * elements are told as they are drawn.
 */
export function zoomOfPage(): number {
  const zoom = Number(getComputedStyle(document.documentElement).zoom);
  return Number.isFinite(zoom) && zoom > 0 ? zoom : 1;
}

export interface Rectangle {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** The same place in the page's own measures, which style sheets and `scrollTop` count in. */
export function unzoomed(drawn: Rectangle): Rectangle & { right: number; bottom: number } {
  const zoom = zoomOfPage();
  const [left, top] = [drawn.left / zoom, drawn.top / zoom];
  const [width, height] = [drawn.width / zoom, drawn.height / zoom];
  return { left, top, width, height, right: left + width, bottom: top + height };
}

/**
 * Where in the window something is drawn that lies in a frame. The frame's document knows nothing of the
 * zoom around it.
 */
export function drawnInWindow(frame: Element, inFrame: Rectangle): Rectangle {
  const zoom = zoomOfPage();
  const { left, top } = frame.getBoundingClientRect();
  return {
    left: left + inFrame.left * zoom,
    top: top + inFrame.top * zoom,
    width: inFrame.width * zoom,
    height: inFrame.height * zoom,
  };
}

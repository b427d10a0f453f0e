/**
 * How much larger the page is drawn than its own measures say. The pointer's place and the rectangles of
 * elements are told as they are drawn.
 */
export function zoomOfPage(): number {
  const zoom = Number(getComputedStyle(document.documentElement).zoom);
  return Number.isFinite(zoom) && zoom > 0 ? zoom : 1;
}

interface Rectangle {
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

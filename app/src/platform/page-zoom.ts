/**
 * How much larger the page is drawn than its own measures say. The pointer's place and the rectangles of
 * elements are told as they are drawn.
 */
export function zoomOfPage(): number {
  const zoom = Number(getComputedStyle(document.documentElement).zoom);
  return Number.isFinite(zoom) && zoom > 0 ? zoom : 1;
}

import { drawnInWindow, unzoomed } from '../../platform/page-zoom';

/**
 * Shows another place of a message, as its table of contents asks for. The frame is as high as the
 * message, so that the conversation around it has to move.
 *
 * @param link such as "#news"
 */
export function scrollToPlace(frame: Element, message: Document, link: string): void {
  const name = decoded(link.slice(1));
  const start = ['', 'top'].includes(name) ? message.body : null;
  const place = message.getElementById(name) ?? message.getElementsByName(name)[0] ?? start;
  const view = frame.closest('.scroll-region-content');
  if (!place || !view) return;
  const { top } = unzoomed(drawnInWindow(frame, place.getBoundingClientRect()));
  view.scrollTop += top - unzoomed(view.getBoundingClientRect()).top;
}

/** Some names hold a percent sign that encodes nothing. */
function decoded(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

import { hostOfWindow } from './current-platform';

/** A browser opens files that are dropped where nothing takes them, mostly in place of our page. */
export function refuseStrayFiles(place: Window | Document, signal?: AbortSignal): void {
  // It keeps Chromium from that in all of its documents.
  if (hostOfWindow()) return;
  for (const type of ['dragover', 'drop'] as const) {
    place.addEventListener(type, event => refuse(event as DragEvent), { signal });
  }
}

function refuse(event: DragEvent): void {
  const data = event.dataTransfer!;
  if (event.defaultPrevented || !data.types.includes('Files')) return;
  event.preventDefault();
  data.dropEffect = 'none';
}

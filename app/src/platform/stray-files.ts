import { hostOfWindow } from './current-platform';

const FIELD = 'input, textarea, [contenteditable]';

/** A browser opens files and links that are dropped where nothing takes them, mostly in place of our page. */
export function refuseStrayFiles(place: Window | Document, signal?: AbortSignal): void {
  // It keeps Chromium from that in all of its documents.
  if (hostOfWindow()) return;
  for (const type of ['dragover', 'drop'] as const) {
    place.addEventListener(type, event => refuse(event as DragEvent), { signal });
  }
}

function refuse(event: DragEvent): void {
  if (event.defaultPrevented || isTextForField(event)) return;
  event.preventDefault();
  event.dataTransfer!.dropEffect = 'none';
}

/** Not every browser says that it is a file before it is dropped: elsewhere we refuse whatever comes. */
function isTextForField({ target, dataTransfer }: DragEvent): boolean {
  const { nodeType, parentElement } = target as Node;
  const element = nodeType === Node.ELEMENT_NODE ? (target as Element) : parentElement;
  return !dataTransfer!.types.includes('Files') && Boolean(element?.closest(FIELD));
}

import { keepShortcutFromChromium } from './shortcuts';
import { elementOf, isEditable } from './editable';
import { afterAllOthers } from './last-word';

/**
 * Keeps Chromium from acting as a browser in one of our documents: no page that opens or goes away,
 * no menu and no zoom of its own. May be called again for the same document.
 */
export function guardDocument(guarded: Document) {
  const view = guarded.defaultView!;
  for (const [type, listener] of Object.entries(listeners)) {
    // The same function twice counts once.
    view.addEventListener(type, listener as EventListener, { capture: true, passive: false });
  }
}

const listeners = {
  keydown: keepShortcutFromChromium,
  click: stayOnPage,
  auxclick: stayOnPage,
  submit: preventDefault,
  contextmenu(event: MouseEvent) {
    // In text fields Chromium's own menu offers spelling and the clipboard.
    if (!isEditable(event.target)) event.preventDefault();
  },
  wheel(event: WheelEvent) {
    // Also what a pinch on the touch pad looks like.
    if (event.ctrlKey) event.preventDefault();
  },
  dragover(event: DragEvent) {
    afterAllOthers(event, () => {
      if (event.defaultPrevented || isTextForField(event)) return;
      event.preventDefault();
      event.dataTransfer!.dropEffect = 'none';
    });
  },
  drop(event: DragEvent) {
    afterAllOthers(event, () => {
      if (!isTextForField(event)) event.preventDefault();
    });
  },
};

/** A plain click would replace the document, any other open a browser window beside our own. */
function stayOnPage(event: MouseEvent) {
  // Of what lies in a shadow tree, the event itself only names the host.
  const [target = null] = event.composedPath();
  if (elementOf(target)?.closest('a, area, [href]')) event.preventDefault();
}

function preventDefault(event: Event) {
  event.preventDefault();
}

/** What a text field takes by itself; of a file it would make a page. */
function isTextForField(event: DragEvent): boolean {
  return isEditable(event.target) && !event.dataTransfer!.types.includes('Files');
}

import { latinCharacter } from '../../keymaps/latin-character';
import { hostOfWindow } from '../../platform/current-platform';
import { drawnInWindow } from '../../platform/page-zoom';

/**
 * Keys and movements in a frame never reach the page around it. There the shortcuts listen, and
 * whatever follows the pointer across the window.
 */
export function passOnEvents(frame: HTMLIFrameElement, signal: AbortSignal): void {
  const inner = frame.contentDocument!;
  for (const type of ['keydown', 'keypress', 'keyup'] as const) {
    inner.addEventListener(type, event => passOnKey(frame, event), { signal });
  }
  for (const type of ['mousemove', 'mouseup'] as const) {
    inner.addEventListener(type, event => passOnMouse(frame, event), { signal });
  }
  let isDropped = false;
  const press = (event: MouseEvent) => {
    isDropped = !passOnMouse(frame, event);
    if (isDropped) event.preventDefault();
  };
  // A link, too, may have come below the pointer between the two halves of a double click.
  const click = (event: MouseEvent) => {
    if (!isDropped || event.detail === 0) return;
    event.stopImmediatePropagation();
    event.preventDefault();
  };
  inner.addEventListener('mousedown', press, { signal });
  inner.addEventListener('click', click, { signal, capture: true });
}

function passOnKey(frame: HTMLIFrameElement, event: KeyboardEvent): void {
  const isCommand = event.metaKey || event.altKey || event.ctrlKey;
  // The host passes on commands for every frame. Elsewhere the frame marks and copies its text itself.
  if (isCommand && (hostOfWindow() || /^[ac]$/i.test(latinCharacter(event.key, event)))) return;
  const { type, key, code, location, ctrlKey, shiftKey, altKey, metaKey } = event;
  const { repeat, isComposing, charCode, keyCode, which } = event;
  const copy = new KeyboardEvent(type, {
    key,
    code,
    location,
    ctrlKey,
    shiftKey,
    altKey,
    metaKey,
    repeat,
    isComposing,
    charCode,
    keyCode,
    bubbles: true,
    cancelable: true,
  });
  // A new event takes no such field, and some listeners read nothing else.
  Object.defineProperty(copy, 'which', { value: which });
  // Otherwise the space bar would scroll twice: by our shortcut, and by the browser.
  if (!frame.dispatchEvent(copy)) event.preventDefault();
}

/** Gives whether the press is left to the frame. */
function passOnMouse(frame: HTMLIFrameElement, event: MouseEvent): boolean {
  const point = { left: event.clientX, top: event.clientY, width: 0, height: 0 };
  const { left: clientX, top: clientY } = drawnInWindow(frame, point);
  const { type, button, buttons, detail, ctrlKey, shiftKey, altKey, metaKey } = event;
  return frame.dispatchEvent(
    new MouseEvent(type, {
      button,
      buttons,
      detail,
      ctrlKey,
      shiftKey,
      altKey,
      metaKey,
      bubbles: true,
      cancelable: true,
      clientX,
      clientY,
      screenX: event.screenX,
      screenY: event.screenY,
    }),
  );
}

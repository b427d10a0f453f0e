import { isSamePlace } from './double-clicks';

/**
 * A hand that trembles only wants to click, but browsers send no click after a drag.
 *
 * @param view of the page, or of a frame in it
 */
export function clickAfterSlips(view: Window, signal?: AbortSignal): void {
  let press: MouseEvent | undefined;
  view.addEventListener('mousedown', event => (press = event), { capture: true, signal });
  view.addEventListener(
    'dragend',
    event => {
      // Text that is dragged has no element of its own.
      const isText = (event.target as Node).nodeType === Node.TEXT_NODE;
      if (!press || isText || !isSamePlace(press, event)) return;
      const target = press.target as Element;
      const pressed = target.closest('button, a, [role]') ?? target;
      const { clientX, clientY } = event;
      if (!pressed.contains(view.document.elementFromPoint(clientX, clientY))) return;
      // With the keys that are held: they tell whether it opens or selects.
      target.dispatchEvent(new MouseEvent('click', press));
    },
    { signal },
  );
}

import { isSamePlace } from '../platform/double-clicks';

/** A hand that trembles only wants to click, but browsers send no click after a drag. */
export function clickAfterSlips(): void {
  let press: MouseEvent | undefined;
  window.addEventListener('mousedown', event => (press = event), true);
  window.addEventListener('dragend', event => {
    // Text that is dragged has no element of its own.
    if (!press || !(event.target instanceof Element) || !isSamePlace(press, event)) return;
    const target = press.target as Element;
    const pressed = target.closest('button, a, [role]') ?? target;
    if (!pressed.contains(document.elementFromPoint(event.clientX, event.clientY))) return;
    // With the keys that are held: they tell whether it opens or selects.
    target.dispatchEvent(new MouseEvent('click', press));
  });
}

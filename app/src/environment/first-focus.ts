/**
 * Calls back when the person turns to this window for the first time, unless something in it has the
 * focus already: a hidden window may be shown for the sake of a sheet.
 */
export function atFirstFocus(callback: () => void): void {
  const focus = () => {
    if (document.activeElement === document.body) callback();
  };
  window.addEventListener('browser-window-focus', () => setTimeout(focus, 0), { once: true });
}

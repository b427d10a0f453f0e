/** Calls back when the person turns to this window for the first time. */
export function atFirstFocus(callback: () => void): void {
  window.addEventListener('browser-window-focus', () => setTimeout(callback, 0), { once: true });
}

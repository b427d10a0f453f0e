import { letterOfKey } from 'quenby-exports';

/** Nothing by themselves. Some people change the layout by Alt and Shift, and then write the next word. */
const MODIFIERS = ['Control', 'Meta', 'Shift', 'Alt', 'AltGraph', 'CapsLock'];

/** Takes the very next key if it is Ctrl+A or ⌘A. After any other key or a click these are for the mail again. */
export function ifNextKeySelectsAll(act: () => void): void {
  const waiting = new AbortController();
  const options = { capture: true, signal: waiting.signal };
  window.addEventListener('mousedown', () => waiting.abort(), options);
  window.addEventListener(
    'keydown',
    event => {
      if (MODIFIERS.includes(event.key)) return;
      waiting.abort();
      if (
        letterOfKey(event) !== 'A' ||
        !(event.ctrlKey || event.metaKey) ||
        event.shiftKey ||
        event.altKey
      )
        return;
      event.preventDefault();
      event.stopImmediatePropagation();
      act();
    },
    options,
  );
}

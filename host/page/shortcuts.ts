import { EDITING_KEY } from '../messages/channels';
import { afterAllOthers } from './last-word';

/** What text fields need of Chromium, with Ctrl or Command held. Everything else is for us. */
const EDITING_KEYS = new Set([
  ...['a', 'c', 'v', 'x', 'y', 'z'],
  ...['ArrowDown', 'ArrowLeft', 'ArrowRight', 'ArrowUp', 'Home', 'End'],
  ...['Backspace', 'Delete', 'Insert', 'Enter'],
]);

/**
 * Chromium opens tabs, prints, searches and shows its tools on many keys. Our own shortcuts come
 * first, wherever they listen.
 */
export function keepShortcutFromChromium(event: KeyboardEvent) {
  if (isChromiumShortcut(event)) afterAllOthers(event, () => event.preventDefault());
}

function isChromiumShortcut(event: KeyboardEvent): boolean {
  if (event.isComposing || event.getModifierState('AltGraph')) return false;
  if (/^F\d+$/.test(event.key)) return event.key !== EDITING_KEY.key;
  if (event.altKey) return true;
  const key = event.key.length === 1 ? event.key.toLowerCase() : event.key;
  return (event.ctrlKey || event.metaKey) && !EDITING_KEYS.has(key);
}

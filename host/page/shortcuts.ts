import { letterOfKey } from '../../app/src/platform/letter-of-key';
import { EDITING_KEY } from '../messages/channels';
import { afterAllOthers } from './last-word';

/** What text fields need of Chromium with Ctrl or Command held, and with Shift beside it. */
const MOVES = ['ArrowDown', 'ArrowLeft', 'ArrowRight', 'ArrowUp', 'Home', 'End'];
const EDITING = new Set([...'ACVXYZ', 'Backspace', 'Delete', 'Insert', 'Enter', ...MOVES]);
const EDITING_WITH_SHIFT = new Set(['V', 'Z', ...MOVES]);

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
  // Chromium's own task list.
  if (event.key === 'Escape') return event.shiftKey;
  const key = event.key.length === 1 ? letterOfKey(event) : event.key;
  const editing = event.shiftKey ? EDITING_WITH_SHIFT : EDITING;
  return (event.ctrlKey || event.metaKey) && !editing.has(key);
}

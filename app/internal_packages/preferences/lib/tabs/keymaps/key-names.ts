import { latinCharacter } from 'quenby-exports';

/** Keys that give no character, by their code, as keymaps name them. */
const NAMES: Readonly<Record<number, string>> = {
  8: 'backspace',
  9: 'tab',
  13: 'enter',
  16: 'shift',
  17: 'ctrl',
  18: 'alt',
  20: 'capslock',
  27: 'esc',
  32: 'space',
  33: 'pageup',
  34: 'pagedown',
  35: 'end',
  36: 'home',
  37: 'left',
  38: 'up',
  39: 'right',
  40: 'down',
  45: 'ins',
  46: 'del',
  91: 'meta',
  93: 'meta',
  224: 'meta',
};

/** What the other keys are called beside a modifier, whatever they would type with it. */
const PLACES: Readonly<Record<number, string>> = {
  106: '*',
  107: '+',
  109: '-',
  110: '.',
  111: '/',
  186: ';',
  187: '=',
  188: ',',
  189: '-',
  190: '.',
  191: '/',
  192: '`',
  219: '[',
  220: '\\',
  221: ']',
  222: "'",
};

type Modifier = 'shift' | 'alt' | 'ctrl' | 'meta';

export type KeyEvent = Pick<
  KeyboardEvent,
  'key' | 'code' | 'keyCode' | 'shiftKey' | 'altKey' | 'ctrlKey' | 'metaKey'
>;

/**
 * The key that was pressed, by a name that a keymap understands, and the modifiers held with it. Shift
 * is none where it only helps to type a character, such as "?".
 */
export function keyAndModifiersForEvent(event: KeyEvent): [key: string, modifiers: Modifier[]] {
  const { keyCode } = event;
  const key = latinCharacter(event.key, event);
  const held = (['ctrl', 'alt', 'shift', 'meta'] as const).filter(name => event[`${name}Key`]);
  const name = NAMES[keyCode] ?? (/^F\d+$/.test(key) ? key.toLowerCase() : undefined);
  if (name) return [name, held];
  if (held.some(modifier => modifier !== 'shift')) {
    const character = /^[0-9A-Z]$/.test(String.fromCharCode(keyCode));
    return [character ? String.fromCharCode(keyCode).toLowerCase() : (PLACES[keyCode] ?? ''), held];
  }
  // Dead keys and the like have names in place of a character.
  if ([...key].length !== 1) return ['', held];
  return /^[a-z]$/i.test(key) ? [key.toLowerCase(), held] : [key, []];
}

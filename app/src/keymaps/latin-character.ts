/** What the other keys with letters of such a keyboard write on a Latin one, without and with Shift. */
const SIGNS: Readonly<Record<string, string>> = {
  BracketLeft: '[{',
  BracketRight: ']}',
  Semicolon: ';:',
  Quote: '\'"',
  Comma: ',<',
  Period: '.>',
  Slash: '/?',
  Backquote: '`~',
};

const isForeign = (character: string) =>
  /^[\p{L}\p{M}]$/u.test(character) && !/\p{Script=Latin}/u.test(character);

/** Whether the last letter was one. Turkish keyboards, too, have their full stop on the key of "/". */
let isForeignLayout = false;

/**
 * The shortcuts are Latin letters. Whoever writes Russian, Greek or Hebrew presses the same keys for them.
 *
 * @param character what the key has written, or the name of a key that writes nothing
 */
export function latinCharacter(
  character: string,
  { key, code, shiftKey }: Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey'>,
): string {
  if (/^\p{L}$/u.test(key)) isForeignLayout = isForeign(key);
  const isSlash = code === 'Slash' && isForeignLayout;
  if (!isForeign(character) && !isSlash) return character;
  const letter = /^Key([A-Z])$/.exec(code)?.[1];
  if (letter) return shiftKey ? letter : letter.toLowerCase();
  return SIGNS[code]?.[shiftKey ? 1 : 0] ?? character;
}

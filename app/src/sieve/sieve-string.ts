import { quoted } from './quoted-string';
import { Unsupported } from './unsupported';

/** A text for a script. */
export function sieveString(text: string): string {
  // Servers read single ones as nothing, or as another character.
  if (/[\0\r\n]/.test(text)) throw new Unsupported('a value has more than one line');
  return quoted(text);
}

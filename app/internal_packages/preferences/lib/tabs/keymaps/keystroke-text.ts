/*
 * Turns keystrokes as keymaps write them into text for people: commas between alternatives, 'then'
 * between the chords of a sequence.
 */
import { Platform, localized } from 'quenby-exports';

/** All keystrokes of a command as a person reads them. */
export function textOfKeystrokes(keystrokes: readonly string[]): string {
  if (keystrokes.length === 0) return localized('None');
  return [...new Set(keystrokes)].map(textOfKeystroke).join(', ');
}

function textOfKeystroke(keystroke: string): string {
  return keystroke
    .split(' ')
    .map(textOfChord)
    .join(` ${localized('then')} `);
}

function textOfChord(chord: string): string {
  if (Platform.isWindows()) return chord;
  // A plus at the end is a key and not a joint: with Mac keys 'mod++' becomes 'mod+' and then
  // '⌘+'.
  const signs = chord
    .replace(/\+(?!$)/g, '')
    .replace(/command|meta/gi, '⌘')
    .replace(/alt/gi, '⌥')
    .replace(/shift/gi, '⇧')
    .replace(/ctrl/gi, '^')
    .replace(/mod/gi, Platform.hasMacKeys() ? '⌘' : '^');
  if (signs !== chord) return signs.toUpperCase();
  return chord.length > 1 ? chord[0]!.toUpperCase() + chord.slice(1) : chord;
}

import { expect, it } from 'vitest';
import { latinCharacter } from './latin-character';

it.each([
  ['у', 'KeyE', 'e'],
  ['Х', 'BracketLeft', '{'],
  ['ץ', 'Period', '.'],
  ['/', 'KeyQ', '/'], // Hebrew keyboards have it there
  ['ö', 'Semicolon', 'ö'],
  ['backspace', 'Backspace', 'backspace'],
])('takes %j on the key %s for %j', (character, code, expected) => {
  const shiftKey = character !== character.toLowerCase();
  expect(latinCharacter(character, { code, shiftKey } as KeyboardEvent)).toBe(expected);
});

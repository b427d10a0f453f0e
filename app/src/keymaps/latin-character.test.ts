import { expect, it } from 'vitest';
import { latinCharacter } from './latin-character';

it.each([
  ['у', 'KeyE', 'e'],
  ['Х', 'BracketLeft', '{'],
  ['ץ', 'Period', '.'],
  ['.', 'Slash', '/'], // on Russian and Ukrainian keyboards
  ['/', 'KeyQ', '/'], // Hebrew keyboards have it there
  ['ö', 'Semicolon', 'ö'],
  ['.', 'Slash', '.'], // on Turkish ones
  ['backspace', 'Backspace', 'backspace'],
])('takes %j on the key %s for %j', (character, code, expected) => {
  const shiftKey = character !== character.toLowerCase();
  expect(latinCharacter(character, { key: character, code, shiftKey } as KeyboardEvent)).toBe(
    expected,
  );
});

import { expect, it } from 'vitest';
import { completeCard } from './card-text';

const card = (...lines: string[]) => ['BEGIN:VCARD', ...lines, 'END:VCARD', ''].join('\r\n');

// Servers refuse cards that lack any of these.
it.each([
  [
    ['VERSION:3.0', 'UID:a', 'FN:Ann'],
    ['VERSION:3.0', 'UID:a', 'FN:Ann', 'N:;;;;'],
  ],
  [
    ['VERSION:4.0', 'UID:a', 'FN:Ann'],
    ['VERSION:4.0', 'UID:a', 'FN:Ann'],
  ],
  [
    ['UID:a', 'FN:', 'N:Lee;Ann;;;'],
    ['VERSION:3.0', 'UID:a', 'N:Lee;Ann;;;', 'FN:Ann Lee'],
  ],
])('completes %j', (given, expected) => {
  expect(completeCard(card(...given))).toBe(card(...expected));
});

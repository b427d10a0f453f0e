/*
 * Checks which option of the toolbar a foreign font or size falls to, with the defaults for what
 * does not fit.
 */
import { expect, it } from 'vitest';
import { convertFace, convertSize, PT_TO_SIZE } from './font-values';

it.each([
  ['Arial, sans-serif', 'sans-serif'],
  ['"Times New Roman"', 'sans-serif'],
  ['Georgia, serif', 'georgia'],
])('shows the font %s as %s', (font, shown) => {
  expect(convertFace(font)).toBe(shown);
});

it.each([
  ...[6, '1rem', '200%', 'large'].map(size => [size, size === 6 ? 6 : 2]),
  ...['16px', '1em', '12pt'].map(size => [size, 4]),
  ...['9px', '0pt'].map(size => [size, 1]),
  ['20px', 6],
  ['24pt', 2], // larger than anything on offer
  ['90px', 2],
])('shows the size %s as %s', (size, shown) => {
  // Sizes are looked up by position: 16px is 12 points, entry 12 is 3, and the next option is 4.
  expect(PT_TO_SIZE).toHaveLength(25);
  expect(convertSize(size)).toBe(shown);
});

import { expect, it } from 'vitest';
import { categorizedEmojiList } from '../categorized-emoji';
import { bandsOf, emojiAt, titleAt } from './emoji-grid';
import { characterOf, getEmojiSuggestions, searchEmojiNames } from './emoji-names';
import { shownSuggestions } from './floating-emoji-picker';

const bands = bandsOf(categorizedEmojiList);

it('places every emoji once, and knows a character for each', () => {
  const names = [...categorizedEmojiList.values()].flat();
  expect([names.length, new Set(names).size]).toEqual([1292, 1292]);
  expect(names.filter(name => characterOf(name).startsWith(':'))).toEqual([]);
  expect(bands.slice(0, 2)).toMatchObject([
    { top: 25, bottom: 1181 },
    { top: 1195, bottom: 2045 },
  ]);
});

it.each([
  [20, 40, 'grinning'],
  [20, 75, 'sweat_smile'],
  [10, 40, undefined], // left of the first column
  [10, 75, 'smile'], // which is where the row above ends
  [20, 28, undefined],
  [20, 1188, undefined], // between two categories
  [205, 40, undefined],
])('finds at %i, %i the emoji %s', (x, y, name) => {
  expect(emojiAt(bands, x, y)).toBe(name);
});

it.each([
  [0, 'People'],
  [1200, 'Nature'],
  [1188, undefined],
])('is in another category when scrolled by %i', (offset, title) => {
  expect(titleAt(bands, offset)).toBe(title);
});

it('suggests by the start of a name and searches within it', () => {
  expect(getEmojiSuggestions('Smile')).toEqual([]);
  expect(getEmojiSuggestions('sunf')).toEqual(['sunflower']);
  expect(searchEmojiNames('flower')).toContain('sunflower');
});

it.each([
  [0, 0],
  [10, 8],
  [19, 14],
])('shows six suggestions around number %i', (picked, first) => {
  const all = Array.from({ length: 20 }, (_, index) => String(index));
  expect(shownSuggestions(all, all[picked]!)).toEqual(all.slice(first, first + 6));
  expect(shownSuggestions(['a', 'b'], 'b')).toEqual(['a', 'b']);
});

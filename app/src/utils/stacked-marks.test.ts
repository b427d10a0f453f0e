import { expect, it } from 'vitest';
import { withoutStackedMarks } from './stacked-marks';

const few = '\u0301'.repeat(20);

it.each([
  ['Grüße, नमस्ते, สวัสดี, שָׁלוֹם, 👍🏽', 'Grüße, नमस्ते, สวัสดี, שָׁלוֹם, 👍🏽'],
  [`a${few}b${few}`, `a${few}b${few}`],
  [`a${few}\u0301\u0301b\u0301`, `a${few}b\u0301`],
  // Neither tags nor invisible characters part them on the screen.
  [`a${few}<b>\u0301</b>\u200b\u0301c`, `a${few}<b></b>\u200bc`],
  [`1 < 2${few}\u0301`, `1 < 2${few}`],
  [`👍${'🏽'.repeat(30)}`, `👍${'🏽'.repeat(20)}`],
  [`น${'ำ'.repeat(30)}`, `น${'ำ'.repeat(20)}`],
])('makes %j to %j', (text, result) => {
  expect(withoutStackedMarks(text)).toBe(result);
});

it.each(['\u0301', '<b>\u0301</b>', '\u0301\u200b', '<', '<b></b>', `${few}a`, `<b></b>${few}`])(
  'is done in time with a text full of %j',
  piece => {
    const text = piece.repeat(2_000_000 / piece.length);
    expect(withoutStackedMarks(text).length).toBeLessThanOrEqual(text.length);
  },
);

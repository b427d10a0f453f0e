/*
 * Takes the first and the last minute of three days in a row and expects one picture for both.
 */
import { expect, it } from 'vitest';
import { animationOfDay } from './inbox-zero-animation';

it('shows another picture each day, by the local calendar', () => {
  const days = [1, 2, 3].map(day => [new Date(2024, 0, day), new Date(2024, 0, day, 23, 59)]);
  expect(days.map(times => times.map(animationOfDay))).toEqual([
    ['airstrip', 'airstrip'],
    ['galaxy', 'galaxy'],
    ['gem', 'gem'],
  ]);
});

/*
 * Checks that styleOfBox places events by what the clock shows and not by the seconds that have
 * passed. The time zone is fixed because the days chosen include one on which Berlin's clocks
 * change.
 */
import { afterAll, expect, it, vi } from 'vitest';
import { type EventBoxPlace, styleOfBox } from './event-box-place';

// The rows below name times already.
vi.stubEnv('TZ', 'Europe/Berlin');
afterAll(() => vi.unstubAllEnvs());

/** The clocks go forward on the 31st. */
const at = (day: number, hour = 0) => new Date(2024, 2, day, hour).getTime() / 1000;
/**
 * The scope ends one second before the next midnight, since its end must still belong to the last
 * day.
 */
const column = (day: number) => ({ scopeStart: at(day), scopeEnd: at(day + 1) - 1 });
const percent = (share: number) => `${share * 100}%`;

// On the 31st 6 o'clock comes only five hours after midnight, yet the box has to start at 6/24 as
// on other days.
it.each([
  ['from 6 to 12', at(4, 6), at(4, 12), 4, 6 / 24, 6 / 24],
  ['of the night, on its first day', at(4, 22), at(5, 2), 4, 22 / 24, 2 / 24],
  ['of the night, on its second day', at(4, 22), at(5, 2), 5, 0, 2 / 24],
  ['after the clocks have changed', at(31, 6), at(31, 12), 31, 6 / 24, 6 / 24],
  ['that takes no time', at(4, 12), at(4, 12), 4, 0.5, 0],
])('puts an event %s where the clock has it', (_, start, end, day, top, height) => {
  // Percentages are turned back into shares and compared roughly, as the divisions leave rounding
  // errors.
  const style = styleOfBox({ start, end }, column(day));
  expect([style.top, style.height].map(text => parseFloat(String(text)) / 100)).toEqual([
    expect.closeTo(top),
    expect.closeTo(height),
  ]);
});

it('shares the width of a column among its lanes', () => {
  const place = { ...column(4), order: 3, concurrentEvents: 4 };
  // Lane 3 of 4 has two lanes before it, so it starts at 50% and is 25% wide.
  expect(styleOfBox({ start: at(4, 9), end: at(4, 10) }, place)).toMatchObject({
    ...{ insetInlineStart: percent(2 / 4), width: percent(1 / 4) },
  });
});

it('puts whole days below each other, also where one of them has 23 hours', () => {
  const place: EventBoxPlace = {
    ...{ scopeStart: at(30), scopeEnd: at(34) - 1, direction: 'horizontal', fixedSize: 21 },
    ...{ order: 2, concurrentEvents: 3 },
  };
  // The scope covers four days, from the 30th to the second day of April. The event fills the
  // second and third of them. With a fixed size the second lane starts at 21 pixels, and the
  // number of lanes plays no part.
  expect(styleOfBox({ start: at(31), end: at(33) }, place)).toEqual({
    ...{ insetInlineStart: percent(1 / 4), width: percent(2 / 4), top: 21, height: 21 },
  });
  // One that began before the days that are drawn.
  expect(styleOfBox({ start: at(20), end: at(31) }, place)).toMatchObject({
    ...{ insetInlineStart: '0%', width: percent(1 / 4) },
  });
});

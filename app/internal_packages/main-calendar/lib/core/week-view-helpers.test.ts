/*
 * Checks the arithmetic that places events in the day and week views: shares of the width, columns
 * by day, clock time as a part of the day, and the lines of the grid. The cases use small numbers
 * or fixed dates, so that each expected value can be worked out by hand.
 */
import type { EventOccurrence } from 'quenby-exports';
import { afterEach, expect, it, vi } from 'vitest';
import { dayStart, momentAtShare, shareOfDay, unixOf } from './grid-days';
import { eventsGroupedByDay, overlapForEvents, tickGenerator } from './week-view-helpers';

afterEach(() => vi.unstubAllEnvs());

// Expected values read as order/concurrentEvents. In the fourth case three events run at 9, so A
// is divided by 3. B and C end at 10; at 11 D takes the lowest free place, 2, and shares A's 3. In
// the last case A ends at the moment it starts, so it never gets a place.
it.each([
  ['A 9-10, B 10-11', 'A 1/1, B 1/1'],
  ['A 9-10, B 9-10, C 9-10', 'A 1/3, B 2/3, C 3/3'],
  ['A 9-12, B 9-10, C 11-12', 'A 1/2, B 2/2, C 2/2'],
  ['A 9-12, B 9-10, C 9-10, D 11-12', 'A 1/3, B 2/3, C 3/3, D 2/3'],
  ['A 9-9', 'A null/1'],
])('%s stand at %s', (given, expected) => {
  const events = given.split(', ').map(text => {
    const [, id, start, end] = /(\w) (\d+)-(\d+)/.exec(text)!;
    return { id: id!, start: Number(start), end: Number(end) };
  });
  const overlaps = Object.entries(overlapForEvents(events));
  expect(
    overlaps
      .map(([id, { order, concurrentEvents }]) => `${id} ${order}/${concurrentEvents}`)
      .join(', '),
  ).toBe(expected);
});

it('puts events into the columns of all days that they touch', () => {
  const days = [new Date(2024, 0, 1), new Date(2024, 0, 2)];
  const at = (day: number, hour: number) => unixOf(new Date(2024, 0, day, hour));
  const event = (id: string, start: number, end: number, isAllDay = false) =>
    ({ id, start, end, isAllDay }) as EventOccurrence;
  // The journey lasts exactly 24 hours and so joins the fair in the all-day row. "until midnight"
  // ends as the second day begins, and stays out of that day.
  const groups = eventsGroupedByDay(
    [
      event('party', at(1, 23), at(2, 1)),
      event('until midnight', at(1, 23), at(2, 0)),
      event('journey', at(1, 9), at(2, 9)),
      event('fair', at(1, 0), at(2, 0), true),
    ],
    days,
  );
  // Keys that are whole numbers come first in an object, in rising order, so "allDay" is last here
  // although it was added first.
  const ids = Object.values(groups).map(list => list.map(({ id }) => id));
  expect(ids).toEqual([['party', 'until midnight'], ['party'], ['journey', 'fair']]);
});

it('shows clock time, also on days on which the clocks change', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  // In Berlin these days have 23, 25 and 24 hours. 18:00 is still 18/24 = 0.75 of each.
  for (const day of [new Date(2024, 2, 31), new Date(2024, 9, 27), new Date(2024, 5, 1)]) {
    const six = new Date(day.getFullYear(), day.getMonth(), day.getDate(), 18);
    expect(shareOfDay(unixOf(six), day)).toBe(0.75);
    expect(momentAtShare(day, 0.75)).toBe(unixOf(six));
    expect(shareOfDay(unixOf(dayStart(day, 1)), day)).toBe(1);
  }
});

it('draws 25 full and 24 half hours', () => {
  // With 21 pixels for each half hour, the last full hour is at 48 * 21 = 1008 and the last half
  // one at 47 * 21 = 987.
  const positions = (kind: 'major' | 'minor') => [...tickGenerator(kind, 21)].map(({ y }) => y);
  expect([positions('major').length, positions('major').at(-1)]).toEqual([25, 1008]);
  expect([positions('minor')[0], positions('minor').at(-1)]).toEqual([21, 987]);
});

/*
 * Checks what timesAfterKey makes of an event for one arrow key, in different views and for moving
 * as well as resizing. A half-hour lunch stands for events with a time of day, and a trip from one
 * midnight to the next for whole days.
 */
import type { EventOccurrence } from 'quenby-exports';
import { expect, it, vi } from 'vitest';

// The module under test needs nothing but CalendarView from there at run time; its other import is
// a type.
vi.mock('quenby-exports', async () => import('../../../../src/calendar/calendar-view'));
const { timesAfterKey } = await import('./keyboard-changes');

const at = (day: number, hour: number, minute = 0) =>
  new Date(2024, 2, day, hour, minute).getTime() / 1000;
const lunch = { start: at(4, 12), end: at(4, 12, 30), isAllDay: false } as EventOccurrence;
const trip = { start: at(4, 0), end: at(5, 0), isAllDay: true } as EventOccurrence;

it.each([
  ['Week', 'move', 'up', lunch, [at(4, 11, 45), at(4, 12, 15)]],
  ['Week', 'move', 'right', lunch, [at(5, 12), at(5, 12, 30)]],
  ['Month', 'move', 'down', lunch, null],
  ['Month', 'resize', 'right', lunch, [at(4, 12), at(5, 12, 30)]],
  ['Day', 'resize', 'up', lunch, [at(4, 12), at(4, 12, 15)]],
  // No event becomes shorter than a quarter of an hour, or than its day.
  ['Week', 'resize', 'left', lunch, [at(4, 12), at(4, 12, 15)]],
  ['Week', 'resize', 'left', trip, null],
  ['Week', 'move', 'up', trip, null],
  ['Week', 'move', 'left', trip, [at(3, 0), at(4, 0)]],
] as const)('%s: %s %s', (view, operation, direction, event, expected) => {
  const times = timesAfterKey(event, view, operation, direction);
  // A null result passes through as it is, so the table can tell "nothing happens" from a pair of
  // times.
  expect(times && [times.start, times.end]).toEqual(expected);
});

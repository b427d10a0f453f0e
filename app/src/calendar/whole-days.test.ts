/*
 * Checks the way from an event with times to whole days and back. The days begin at the start of
 * the first and end, exclusively, at the start of the day after the last; given the earlier event,
 * `withTimes` restores its exact times.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { wholeDays, withTimes } from './whole-days';

beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  vi.useFakeTimers({ now: new Date(2024, 2, 1, 9, 20) });
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

/**
 * A text without a zone is read as local time, so the stubbed TZ decides which instant, in
 * seconds, it means.
 */
const at = (text: string) => new Date(text).getTime() / 1000;

/** The clocks change in the night to March 31st. */
it.each([
  ['2024-03-30T20:00', '2024-03-31T00:00', '2024-03-30T00:00', '2024-03-31T00:00'],
  ['2024-03-30T22:00', '2024-03-31T09:00', '2024-03-30T00:00', '2024-04-01T00:00'],
  ['2024-03-30T22:00', '2024-03-30T22:00', '2024-03-30T00:00', '2024-03-31T00:00'],
])('from %s to %s are whole days, and have these times again', (start, end, first, last) => {
  // An end at midnight adds no further day, and an event without length still fills one.
  const before = { start: at(start), end: at(end), allDay: false };
  const days = wholeDays(before);
  expect(days).toEqual({ start: at(first), end: at(last), allDay: true });
  expect(withTimes(days, before)).toEqual(before);
});

it('ends with its day also where that has begun at one o’clock', () => {
  vi.stubEnv('TZ', 'Asia/Beirut');
  const meeting = { start: at('2027-03-28T10:00'), end: at('2027-03-28T11:00'), allDay: false };
  // This day has 23 hours, so adding 24 to its start would end it at one o'clock on the 29th.
  expect(wholeDays(meeting)).toEqual({
    ...{ start: at('2027-03-28T01:00'), end: at('2027-03-29T00:00'), allDay: true },
  });
});

it('begins with the next hour where there never was a time', () => {
  // The clock stands at 9:20, hence 10:00, but on the event's own day and for one hour.
  const days = { start: at('2024-03-31T00:00'), end: at('2024-04-01T00:00'), allDay: true };
  expect(withTimes(days, null)).toEqual({
    ...{ start: at('2024-03-31T10:00'), end: at('2024-03-31T11:00'), allDay: false },
  });
});

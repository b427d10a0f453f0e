/*
 * Checks how a recurrence rule reads. Rules that add nothing to the first date come back as a
 * plain option, others as 'other' with their words, and a series of named dates gets its text from
 * `repetitionText`. The expected words are English, so the system language has to be English here.
 */
import { expect, it } from 'vitest';
import { repetitionOf, repetitionText } from './repetition';

/** On a Monday, 4 March 2024, in the evening. */
const repeating = (...rules: string[]) =>
  repetitionOf(
    [
      ...['BEGIN:VCALENDAR', 'BEGIN:VEVENT', 'UID:1', 'DTSTART;TZID=Asia/Tokyo:20240304T190000'],
      ...[...rules.map(rule => `RRULE:${rule}`), 'END:VEVENT', 'END:VCALENDAR'],
    ].join('\r\n'),
  );

// The first date is a Monday, the 4th of March, so BYDAY=MO, BYMONTHDAY=4 and BYMONTH=3 only
// repeat what it says.
it.each([
  ['FREQ=WEEKLY;BYDAY=MO', 'weekly'],
  ['FREQ=MONTHLY;BYMONTHDAY=4', 'monthly'],
  ['FREQ=YEARLY;INTERVAL=1;BYMONTH=3;BYMONTHDAY=4', 'yearly'],
])('%s is one of the options', (rule, repeat) => {
  expect(repeating(rule)).toEqual({ repeat });
  expect(repeating()).toEqual({ repeat: 'none' });
});

it.each([
  ['FREQ=WEEKLY;INTERVAL=2', 'Every 2 Weeks'],
  ['FREQ=WEEKLY;BYDAY=TU,TH;COUNT=10', 'Every Week · Tue, Thu · 10 times'],
  // Midnight there, and the day before in Greenwich.
  ['FREQ=DAILY;UNTIL=20240610T150000Z', 'Every Day · until Jun 11, 2024'],
  ['FREQ=MONTHLY;BYDAY=-1FR', 'Every Month · last Friday'],
  ['FREQ=MONTHLY;BYDAY=MO,TU;BYSETPOS=1', 'Every Month · on certain days'],
  ['FREQ=HOURLY;INTERVAL=6', 'Several Times a Day'],
])('%s is told in words', (rule, ownRule) => {
  expect(repeating(rule)).toEqual({ repeat: 'other', ownRule });
});

it('tells how many dates a series has that names each of them', () => {
  const named = (...dates: string[]) =>
    repetitionText(
      [
        ...['BEGIN:VCALENDAR', 'BEGIN:VEVENT', 'UID:1', 'DTSTART;TZID=Asia/Tokyo:20240304T010000'],
        ...['DURATION:PT1H', `RDATE;VALUE=PERIOD;TZID=Asia/Tokyo:${dates.join()}`],
        ...['END:VEVENT', 'END:VCALENDAR'],
      ].join('\r\n'),
    );
  // The first date stands in DTSTART and in RDATE, yet counts once. One o'clock in Tokyo is still
  // the day before in UTC, so "Mar 11" also shows that the end is told by the event's own zone.
  const first = '20240304T010000/PT1H';
  expect(named(first, '20240311T010000/PT1H')).toBe('2 times · until Mar 11, 2024');
  expect(named(first)).toBe('');
});

/*
 * Builds small calendar texts with given alarms, changes them through the functions of
 * `event-text`, and compares the triggers left in the resulting text, in order. A trigger passed
 * to `event` starts with a parameter, because it is placed right after `TRIGGER;`.
 */
import { expect, it } from 'vitest';
import { getEventAlarm, setEventAlarm, updateEventTimes } from './event-text';

const NO_ALERT = 'VALUE=DATE-TIME:19760401T005545Z';
const event = (...triggers: string[]) =>
  [
    ...['BEGIN:VCALENDAR', 'BEGIN:VEVENT', 'UID:1', 'DTSTART:20270104T190000Z', 'DURATION:PT1H'],
    ...triggers.flatMap(trigger => [
      ...['BEGIN:VALARM', `ACTION:${trigger === NO_ALERT ? 'NONE' : 'DISPLAY'}`],
      ...[`TRIGGER;${trigger}`, 'END:VALARM'],
    ]),
    ...['END:VEVENT', 'END:VCALENDAR'],
  ].join('\r\n');
const triggersIn = (ics: string) =>
  [...ics.matchAll(/TRIGGER[:;](.*)\r/g)].map(([, trigger]) => trigger);

// `X-A=1` marks alarms that were there before: a kept one still has it, a newly written one does
// not. In the second row the old one-day alarm goes too, so that day is not there twice.
it.each([
  ['30min', ['X-A=1:-PT1H', 'X-A=1:-P1D'], ['-PT30M', 'X-A=1:-P1D']],
  ['1day', ['X-A=1:-PT1H', 'X-A=1:-P1D'], ['-P1D']],
  // It shows in words while there is none that could be chosen.
  ['30min', ['X-A=1:-PT7M', 'X-A=1:-PT9M'], ['-PT30M', 'X-A=1:-PT9M']],
  ['30min', [NO_ALERT], ['-PT30M']],
  ['none', ['X-A=1:-PT1H', NO_ALERT, 'X-A=1:-P1D'], [NO_ALERT]],
])('puts %s in the place of the reminder that shows, of %j', (key, before, after) => {
  const changed = setEventAlarm(event(...before), key);
  expect(triggersIn(changed)).toEqual(after);
  expect(getEventAlarm(changed)).toBe(key);
});

it('takes an alarm at a moment of its own along when the event is moved', () => {
  const ics = event('VALUE=DATE-TIME:20270104T180000Z', 'X-A=1:-PT1H', NO_ALERT);
  const [start, end] = ['2027-01-05T20:00Z', '2027-01-05T21:00Z'].map(
    time => Date.parse(time) / 1000,
  );
  // The start moves by 25 hours, and so does the alarm at 18:00; the relative one and `NO_ALERT`
  // stay as written.
  expect(triggersIn(updateEventTimes(ics, { start: start!, end: end! }))).toEqual([
    ...['VALUE=DATE-TIME:20270105T190000Z', 'X-A=1:-PT1H', NO_ALERT],
  ]);
});

/*
 * Feeds small calendars with one event to `getEventAlarm` and `reminderText`, and checks the
 * option key from the one beside the words from the other. Where a row expects anything, the key
 * is what matters and the text merely has to exist.
 */
import { expect, it } from 'vitest';
import { getEventAlarm } from '../ics-event-helpers';
import { reminderText } from './reminder-text';

/**
 * Without lines the event has no alarm at all. It lasts one hour, which is why a trigger 15
 * minutes before its end is told as 45 minutes after its beginning.
 */
const withAlarm = (...lines: string[]) =>
  [
    ...['BEGIN:VCALENDAR', 'BEGIN:VEVENT', 'UID:1', 'DTSTART:20240304T190000Z', 'DURATION:PT1H'],
    ...(lines.length > 0 ? ['BEGIN:VALARM', 'ACTION:DISPLAY', ...lines, 'END:VALARM'] : []),
    ...['END:VEVENT', 'END:VCALENDAR'],
  ].join('\r\n');

it.each([
  [[], 'none', undefined],
  [['TRIGGER:-PT45M'], 'none', '45 minutes before it begins'],
  [['TRIGGER:-P1DT1H30M'], 'none', '1 day, 1 hour, 30 minutes before it begins'],
  [['TRIGGER:PT0S'], 'none', 'When it begins'],
  [['TRIGGER:PT9H'], 'none', '9 hours after it has begun'],
  [['TRIGGER;RELATED=END:-PT15M'], 'none', '45 minutes after it has begun'],
  // Other programs have other words for what is on offer here.
  [['TRIGGER:-PT60M'], '1hour', expect.anything()],
  [['TRIGGER:-P7D'], '1week', expect.anything()],
])('takes %j for %j, or in words for %j', (lines, key, text) => {
  expect(getEventAlarm(withAlarm(...lines))).toBe(key);
  expect(reminderText(withAlarm(...lines))).toEqual(text);
});

it('names the moment of a reminder that has one', () => {
  expect(reminderText(withAlarm('TRIGGER;VALUE=DATE-TIME:20240304T120000Z'))).toMatch(/2024/);
});

it('passes over the alarm by which Apple says that there is none', () => {
  // The first "DISPLAY" in the text is the value of ACTION, so the alarm then reads ACTION:NONE.
  const none = withAlarm('TRIGGER;VALUE=DATE-TIME:19760401T005545Z').replace('DISPLAY', 'NONE');
  expect(reminderText(none)).toBeUndefined();
});

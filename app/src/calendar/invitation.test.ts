import { expect, it } from 'vitest';
import { newerOf, readInvitation } from './invitation';

const meeting = (...lines: string[]) =>
  readInvitation(
    ['BEGIN:VCALENDAR', 'BEGIN:VEVENT', 'UID:1', 'DTSTART:20260105T090000Z', 'SEQUENCE:1', ...lines]
      .concat('END:VEVENT', 'END:VCALENDAR')
      .join('\r\n'),
  )!;

it.each([
  ['the calendar, which has the answer in it', 'SUMMARY:Plan', 'stored'],
  // The calendar's text begins with the series: an answer to that would decline every date.
  ['an invitation to one date', 'RECURRENCE-ID:20260105T090000Z', 'sent'],
  // Or it would seem to come from the organizer.
  [
    'what a stranger says of an event with the same name',
    'ORGANIZER:mailto:eve@example.org',
    'sent',
  ],
])('believes %s', (_, line, believed) => {
  const [sent, stored] = [meeting(line), meeting('RRULE:FREQ=DAILY')];
  expect(newerOf(sent, stored).ics).toBe({ sent, stored }[believed]!.ics);
});

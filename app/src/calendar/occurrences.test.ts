import { beforeEach, expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../testing/client-hub';
import { Account } from '../flux/models/account';
import { Event } from '../flux/models/event';
import { occurrenceKey, occurrencesForEvents, parseEventIdFromOccurrence } from './occurrences';

beforeEach(() =>
  installHubForAccounts([new Account({ id: 'a1', emailAddress: 'ann@example.org' })]),
);

const at = (text: string) => Date.parse(text) / 1000;
const event = (id: string, lines: string[], members: object = {}) =>
  new Event({
    ...{ id, accountId: 'a1', calendarId: 'work', icsuid: 'choir' },
    ics: [
      'BEGIN:VCALENDAR',
      'BEGIN:VEVENT',
      'UID:choir',
      ...lines,
      'END:VEVENT',
      'END:VCALENDAR',
    ].join('\r\n'),
    ...members,
  });
const january = { startUnix: at('2024-01-01'), endUnix: at('2024-01-20') };

it('shows a series with its dates, and a changed date from a row of its own', () => {
  const series = event('e1', [
    ...['DTSTART:20240101T090000Z', 'DTEND:20240101T100000Z', 'RRULE:FREQ=WEEKLY', 'SUMMARY:Choir'],
    ...['EXDATE:20240108T090000Z', 'ATTENDEE;CN=Ann;PARTSTAT=TENTATIVE:MAILTO:ann@example.org'],
  ]);
  const moved = event('e2', ['RECURRENCE-ID:20240108T090000Z', 'DTSTART:20240109T090000Z'], {
    ...{ recurrenceId: '2024-01-08', recurrenceStart: at('2024-01-09T09:00Z') },
  });
  const occurrences = occurrencesForEvents([series, moved], january);
  expect(occurrences.map(({ id, title, isException }) => [id, title, isException])).toEqual([
    ['e1-e0', 'Choir', false],
    ['e1-e1', 'Choir', false],
    ['e2-e0', '', true],
  ]);
  expect(occurrences[0]).toMatchObject({
    ...{ isRecurring: true, isPending: true, isAllDay: false, end: at('2024-01-01T10:00Z') },
    attendees: [{ email: 'ann@example.org', name: 'Ann', partstat: 'TENTATIVE' }],
  });
  expect(occurrenceKey(occurrences[2]!)).toBe(`e2 ${at('2024-01-08T09:00Z')}`);
});

it.each([
  ['PARTSTAT=DECLINED:mailto:ann@example.org', true],
  ['PARTSTAT=ACCEPTED:mailto:ann@example.org', false],
  ['PARTSTAT=DECLINED:mailto:ben@example.org', false],
])('knows from %s whether the person stays away', (guest, expected) => {
  const meeting = event('e1', ['DTSTART:20240102T090000Z', `ATTENDEE;${guest}`]);
  const [occurrence] = occurrencesForEvents([meeting], january);
  expect(Boolean(occurrence!.isDeclined)).toBe(expected);
});

it('keeps an event in sight whose text cannot be read', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const span = { recurrenceStart: at('2024-01-02'), recurrenceEnd: at('2024-01-03') };
  const broken = new Event({ id: 'e1', icsuid: 'x', ics: 'BEGIN:VCALENDAR', ...span });
  expect(occurrencesForEvents([broken], january)).toMatchObject([
    { id: 'e1-e0', title: '(Error expanding event)', start: at('2024-01-02'), isAllDay: true },
  ]);
  expect(log).toHaveBeenCalledOnce();
});

it.each([
  ['e1-e0', 'e1'],
  ['e1-e0-e12', 'e1-e0'],
  ['-e3', '-e3'],
  ['e1-e', 'e1-e'],
  ['e1-e0-drag-preview', 'e1-e0-drag-preview'],
])('finds the stored event of %s', (occurrenceId, eventId) => {
  expect(parseEventIdFromOccurrence(occurrenceId)).toBe(eventId);
});

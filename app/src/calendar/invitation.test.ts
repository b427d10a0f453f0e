import { expect, it } from 'vitest';
import { installHubForAccounts } from '../../../testing/client-hub';
import { Account } from '../flux/models/account';
import { invitationTo, newerOf, readInvitation } from './invitation';

const meeting = (...lines: string[]) => textWith('REQUEST', lines);
const textWith = (method: string, lines: readonly string[]) =>
  readInvitation(
    [
      'BEGIN:VCALENDAR',
      `METHOD:${method}`,
      'BEGIN:VEVENT',
      'UID:1',
      'DTSTART:20260105T090000Z',
      'SEQUENCE:1',
      ...lines,
    ]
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

it('asks once more for what the calendar does not have yet', () => {
  const stored = meeting('DTSTAMP:20260101T080000Z');
  const sent = meeting('DTSTAMP:20260101T090000Z', 'LOCATION:Room 5');
  expect(newerOf(sent, stored)).toMatchObject({ ics: sent.ics, isUpdate: true });
  expect(newerOf(sent, sent).isUpdate).toBeFalsy();
});

it('knows what was answered to one date elsewhere', () => {
  const date = ['RECURRENCE-ID:20260106T090000Z', 'SEQUENCE:2'];
  const answer = 'ATTENDEE;PARTSTAT=ACCEPTED:mailto:ann@example.org';
  const series = ['RRULE:FREQ=DAILY', 'END:VEVENT', 'BEGIN:VEVENT', 'UID:1'];
  const copy = meeting(...series, 'DTSTART:20260106T100000Z', ...date, answer);
  const { ics } = newerOf(meeting(...date, 'ATTENDEE:mailto:ann@example.org'), copy);
  expect(ics).toContain('ACCEPTED');
  expect(ics).not.toContain('RRULE');
});

it('shows when all dates are now for a date that went when they were moved', () => {
  const moved = meeting('RECURRENCE-ID:20260112T090000Z');
  const series = (start: string) =>
    readInvitation(
      meeting('SEQUENCE:2', 'RRULE:FREQ=WEEKLY')
        .ics.replace('SEQUENCE:1\r\n', '')
        .replace('20260105T09', start),
    )!;
  const later = series('20260105T10');
  expect(newerOf(moved, later)).toMatchObject({ ics: later.ics, isOvertaken: true });
  expect(newerOf(moved, series('20260105T09'))).toMatchObject({ ics: moved.ics, isUpdate: true });
});

it('speaks of one date alone when the calendar has it as called off', () => {
  const date = ['RECURRENCE-ID:20260106T090000Z', 'SEQUENCE:2', 'STATUS:CANCELLED'];
  const series = ['RRULE:FREQ=DAILY', 'END:VEVENT', 'BEGIN:VEVENT', 'UID:1'];
  const copy = meeting(...series, 'DTSTART:20260106T090000Z', ...date);
  const sent = textWith('CANCEL', date);
  expect(newerOf(sent, copy)).toEqual(sent);
});

it.each([
  ['answer', 'REPLY', 'ATTENDEE;PARTSTAT=ACCEPTED:mailto:ben@example.org'],
  ['proposal', 'COUNTER', 'LOCATION:Room 5'],
])('believes a guest about the own %s, which the calendar may never hear of', (_, method, line) => {
  const text = textWith(method, [line]);
  expect(text.method).toBe(method.toLowerCase());
  expect(newerOf(text, meeting('ATTENDEE:mailto:ben@example.org'))).toBe(text);
});

it('shows no more accents upon a letter than a window can draw, also where lines are folded', () => {
  const accents = Array<string>(1000).fill('\u0301'.repeat(30)).join('\r\n ');
  const { event } = meeting(`SUMMARY:Cafe${accents} at noon`);
  expect(event.summary).toBe(`Cafe${'\u0301'.repeat(20)} at noon`);
});

it.each([
  ['the person', 'REQUEST', 'ben', 'ann', ['ann']],
  ['a list of people', 'REQUEST', 'ben', 'sales', ['sales', 'ann']],
  ['others, by the person', 'REQUEST', 'ann', 'sales', undefined],
  ['others, as a ticket', 'PUBLISH', 'ben', 'cleo', undefined],
])('an invitation to %s waits for an answer, or not', (_, method, organizer, guest, guests) => {
  installHubForAccounts([new Account({ id: 'a', emailAddress: 'ann@example.org' })], {});
  const text = textWith(method, [
    `ORGANIZER:mailto:${organizer}@example.org`,
    `ATTENDEE:mailto:${guest}@example.org`,
  ]);
  const named = invitationTo('a', text)?.event.attendees.map(person =>
    String(person.getFirstValue()).replace(/mailto:|@.*/g, ''),
  );
  expect(named).toEqual(guests);
});

const SECOND = ['END:VEVENT', 'BEGIN:VEVENT', 'DTSTART:20260112T090000Z'];
it.each([
  ['an invitation', 'REQUEST', ['ORGANIZER:mailto:ben@example.org'], true],
  [
    'one to several dates',
    'REQUEST',
    ['ORGANIZER:mailto:ben@example.org', ...SECOND, 'UID:1'],
    true,
  ],
  ['an answer', 'REPLY', [], true],
  ['a ticket', 'PUBLISH', ['ORGANIZER:mailto:ben@example.org'], false],
  ['an appointment that nobody has made', 'REQUEST', [], false],
  ['a school’s year', 'REQUEST', ['ORGANIZER:mailto:ben@example.org', ...SECOND, 'UID:2'], false],
])('shows all of %s in its card, or leaves the file beside it', (_, method, lines, isLetter) => {
  installHubForAccounts([new Account({ id: 'a', emailAddress: 'ann@example.org' })], {});
  const invitation = textWith(method, [...lines, 'ATTENDEE:mailto:ann@example.org']);
  expect(invitation.isLetter).toBe(isLetter);
  // Without an organizer nobody could hear an answer.
  const canAnswer = lines.some(line => line.startsWith('ORGANIZER'));
  expect(invitationTo('a', invitation) !== null).toBe(canAnswer);
});

import { expect, it } from 'vitest';
import { withAnswer } from './invitations';
import { withOwnParts } from './own-copy';

const ann = 'ATTENDEE;PARTSTAT=ACCEPTED:mailto:ann@x.org';
const event = (...lines: string[]) => ['BEGIN:VEVENT', 'UID:1', ...lines, 'END:VEVENT'];
const calendar = (...events: string[][]) =>
  ['BEGIN:VCALENDAR', 'VERSION:2.0', ...events.flat(), 'END:VCALENDAR', ''].join('\r\n');

const reminder = ['BEGIN:VALARM', 'TRIGGER:-P1D', 'END:VALARM'];
const declined = event(
  ...['RECURRENCE-ID:20270111T090000Z', 'DTSTART:20270111T090000Z', 'DTEND:20270111T100000Z'],
  'ATTENDEE;PARTSTAT=DECLINED:mailto:ann@x.org',
);
const copy = calendar(
  event(
    ...['DTSTART:20270104T090000Z', 'DTEND:20270104T100000Z', 'RRULE:FREQ=WEEKLY', 'SUMMARY:Old'],
    ...['EXDATE:20270125T090000Z', 'CATEGORIES:Work', ann, ...reminder],
  ),
  declined,
);
const updated = (day: string, rule = 'FREQ=WEEKLY') =>
  calendar(
    event(
      ...[`DTSTART:202701${day}T090000Z`, `DTEND:202701${day}T100000Z`, `RRULE:${rule}`],
      ...['SUMMARY:New', ann, 'BEGIN:VALARM', 'TRIGGER:-PT15M', 'END:VALARM'],
    ),
  );
const after = (invitation: string) => withOwnParts(invitation, copy, ['ann@x.org']);

it("keeps one's own reminder, category and answers when the organizer changes the title", () => {
  const text = after(updated('04'));
  expect(text).toContain('SUMMARY:New');
  for (const own of ['CATEGORIES:Work', 'TRIGGER:-P1D', 'EXDATE:20270125', 'PARTSTAT=DECLINED']) {
    expect(text).toContain(own);
  }
  expect(text).not.toContain('-PT15M');
});

it('brings back no date that was declined or deleted, although the organizer knows of it', () => {
  const deleted = declined.map(line => line.replace('20270111', '20270125'));
  const told = updated('04').replace(
    'END:VCALENDAR',
    [...declined, ...deleted, 'END:VCALENDAR'].join('\r\n'),
  );
  const text = after(withAnswer(told, ['ann@x.org'], 'ACCEPTED'));
  expect(text.match(/PARTSTAT=\w+|RECURRENCE-ID:\d+/g)).toEqual([
    ...['PARTSTAT=ACCEPTED', 'RECURRENCE-ID:20270111', 'PARTSTAT=DECLINED'],
  ]);
});

it('keeps of single dates only the answer when the series goes by another rule, if it still has them', () => {
  const daily = after(updated('04', 'FREQ=DAILY'));
  const [, , date] = daily.split('BEGIN:VEVENT');
  expect(date).toMatch(/SUMMARY:New[^]*PARTSTAT=DECLINED|PARTSTAT=DECLINED[^]*SUMMARY:New/);
  // With a higher number, what the organizer says of that date next would seem to be older.
  expect(date).not.toContain('SEQUENCE');
  expect(after(updated('05'))).not.toContain('DECLINED');
});

/*
 * Gives isSameMeeting pairs of texts and expects it to overlook answers and notation, but not
 * changed dates or guests.
 */
import { expect, it } from 'vitest';
import { isSameMeeting } from './same-meeting';

const event = (...lines: string[]) =>
  ['BEGIN:VEVENT', 'UID:a', 'SUMMARY:Talk', 'ATTENDEE:mailto:otto@example.org']
    .concat(lines, 'END:VEVENT')
    .join('\r\n');
const calendar = (...events: string[]) =>
  ['BEGIN:VCALENDAR', ...events, 'END:VCALENDAR', ''].join('\r\n');

const times = ['DTSTART:20270105T100000Z', 'DTEND:20270105T110000Z'];
const weekly = event(...times, 'RRULE:FREQ=WEEKLY');
const oneDate = (...lines: string[]) => event('RECURRENCE-ID:20270112T100000Z', ...lines);
/**
 * In January, 11:00 in Berlin is 10:00 UTC, the hour of the series, so this text of a single date
 * says nothing new.
 */
const answered = oneDate('DTSTART;TZID=Europe/Berlin:20270112T110000', 'DURATION:PT1H');
const moved = oneDate('DTSTART:20270112T120000Z', 'DURATION:PT1H');

// In the first case the replacement also turns mailto into Mailto, since addressOf has to ignore
// case. The last case loses its RRULE as well as gaining an EXDATE.
it.each([
  ['an answer', event(...times), event(...times).replace('E:m', 'E;PARTSTAT=ACCEPTED:M'), true],
  ['another way to write a time', event(...times), event(times[0]!, 'DURATION:PT1H'), true],
  ['an answer to one date', weekly, `${weekly}\r\n${answered}`, true],
  ['one date that has moved', weekly, `${weekly}\r\n${moved}`, false],
  ['another guest', event(...times), event(...times, 'ATTENDEE:mailto:eve@example.org'), false],
  ['a date that was taken out', weekly, event(...times, 'EXDATE:20270112T100000Z'), false],
])('tells %s from another meeting', (_, one, other, expected) => {
  expect(isSameMeeting(calendar(one), calendar(other))).toBe(expected);
});

/*
 * Runs the iCalendar readers on short texts and compares what they find. Most cases parse a text
 * first and look at the event that comes out, or hand it on to the functions for participants and
 * organizer. The tables at the end call one function for each row, without parsing. One invitation
 * serves both the dates and the participants, so a change to it reaches several cases.
 */
import { describe, expect, it } from 'vitest';
import { installHubForAccounts } from '../../testing/client-hub';
import * as CalendarUtils from './calendar-utils';
import { Account } from './flux/models/account';

/**
 * DTSTART and EXDATE hold bare dates without the VALUE=DATE that iCalendar asks for; DTEND has it.
 * The three attendees have their address in the value, nowhere, and in the EMAIL parameter.
 */
const invitation = [
  'BEGIN:VCALENDAR',
  'BEGIN:VEVENT',
  'UID:1',
  'DTSTART:20240306',
  'EXDATE:20240307,20240308',
  'DTEND;VALUE=DATE:20240309',
  'ATTENDEE;PARTSTAT=ACCEPTED;ROLE=CHAIR:MAILTO:Ann@Example.org',
  'ATTENDEE:urn:uuid:1',
  'ATTENDEE;EMAIL=Ben@example.org:/aMTI/principal/',
  'ORGANIZER;EMAIL=cleo@example.org:/bMTI/principal/',
  'END:VEVENT',
  'END:VCALENDAR',
].join('\r\n');

describe('CalendarUtils', () => {
  it('reads bare dates as whole days', () => {
    const { root, event } = CalendarUtils.parseICSString(invitation);
    expect(root.name).toBe('vcalendar');
    expect(event.startDate.isDate).toBe(true);
    expect(String(event.endDate)).toBe('2024-03-09');
    const [excluded] = event.component.getAllProperties('exdate');
    expect(excluded!.getValues().map(String)).toEqual(['2024-03-07', '2024-03-08']);
  });

  it('takes an event without a calendar around it', () => {
    const { event } = CalendarUtils.parseICSString('BEGIN:VEVENT\r\nSUMMARY:Lunch\r\nEND:VEVENT');
    expect(event.summary).toBe('Lunch');
  });

  it('takes the series, wherever servers put its single dates', () => {
    const event = (...lines: string[]) => ['BEGIN:VEVENT', ...lines, 'END:VEVENT'];
    // The moved date stands before the series, so simply taking the first VEVENT would give
    // "Moved".
    const ics = ['BEGIN:VCALENDAR', ...event('RECURRENCE-ID:20240306T090000Z', 'SUMMARY:Moved')]
      .concat(event('SUMMARY:Weekly'), 'END:VCALENDAR')
      .join('\r\n');
    expect(CalendarUtils.parseICSString(ics).event.summary).toBe('Weekly');
  });

  it('fails on other text', () => {
    expect(() => CalendarUtils.parseICSString('Lunch at one?')).toThrow();
  });

  it('lists the participants and finds the account among them', () => {
    installHubForAccounts([new Account({ id: 'a1', emailAddress: 'ann@example.org' })]);
    const { event } = CalendarUtils.parseICSString(invitation);
    // The second attendee has no parameters and gets the defaults. The third has only a path as
    // its value, so its EMAIL counts.
    expect(CalendarUtils.cleanParticipants(event)).toMatchObject([
      { status: 'ACCEPTED', role: 'CHAIR', email: 'ann@example.org' },
      { status: 'NEEDS-ACTION', role: 'REQ-PARTICIPANT', email: null },
      { email: 'ben@example.org' },
    ]);
    expect(CalendarUtils.organizerEmail(event)).toBe('cleo@example.org');
    expect(CalendarUtils.selfParticipant(event, 'a1')?.role).toBe('CHAIR');
    // No account "a2" is installed, so no attendee can be its owner.
    expect(CalendarUtils.selfParticipant(event, 'a2')).toBeUndefined();
  });

  it.each([
    ['MAILTO:Ann@Example.org', 'ann@example.org'],
    ['mailto:ann', null],
    ['Ann Lee <Ann@example.org>', 'ann@example.org'],
    ['', null],
  ])('takes from the participant %j the address %j', (uri, email) => {
    expect(CalendarUtils.emailFromParticipantURI(uri)).toBe(email);
  });

  it.each([
    [{ path: '/calendars/%2amorvath-master/' }, true],
    [{ path: '/calendars/office/' }, false],
    [null, false],
  ])('tells whether %j only stands for others: %s', (calendar, isPhantom) => {
    expect(CalendarUtils.isPhantomMasterCalendar(calendar)).toBe(isPhantom);
  });
});

import { expect, it, vi } from 'vitest';
import { SendEventInviteTask } from './send-event-invite-task';

const event = (...lines: string[]) =>
  [
    ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'METHOD:PUBLISH', 'BEGIN:VEVENT', 'UID:1'],
    ...[
      'DTSTART:20260105T090000Z',
      'SUMMARY:Planning',
      ...lines,
      'END:VEVENT',
      'END:VCALENDAR',
      '',
    ],
  ].join('\r\n');
const organizer = 'ATTENDEE:mailto:Ann@example.org';
const ben = 'ATTENDEE;PARTSTAT=NEEDS-ACTION:MAILTO:Ben@Example.org ';
const invitation = { accountId: 'a', organizerEmail: 'ann@example.org' };

it('invites everybody but the organizer', () => {
  const ics = event(organizer, ben);
  const task = SendEventInviteTask.forInviting({ ...invitation, ics, sequence: 4 })!;
  expect(task).toMatchObject({ to: ['Ben@Example.org'], subject: 'Invitation: Planning' });
  expect(task.ics).toMatch(/METHOD:REQUEST\r\n[^]*SEQUENCE:4\r\n/);
  expect(task.ics).not.toContain('PUBLISH');
  expect(SendEventInviteTask.forInviting({ ...invitation, ics: event(organizer) })).toBeUndefined();
});

it.each([
  [['SEQUENCE:2'], 3],
  [[], 1],
])('cancels the event with %j as number %i', (lines, sequence) => {
  const task = SendEventInviteTask.forCancelling({ ...invitation, ics: event(ben, ...lines) })!;
  expect(task.subject).toBe('Cancelled: Planning');
  for (const line of ['METHOD:CANCEL', 'STATUS:CANCELLED', `SEQUENCE:${sequence}`]) {
    expect(task.ics.split('\r\n')).toContain(line);
  }
});

it('calls off also the dates to which others were invited', () => {
  const ownDate = event('RECURRENCE-ID:20260112T090000Z', 'ATTENDEE;EMAIL=c@example.org:/a1/', ben);
  const [series, alone] = [event('RRULE:FREQ=WEEKLY', ben), ownDate].map(
    ics => /BEGIN:VEVENT[^]*END:VEVENT\r\n/.exec(ics)![0],
  );
  const ics = event().replace(/BEGIN:VEVENT[^]*END:VEVENT\r\n/, `${alone}${series}`);
  const task = SendEventInviteTask.forCancelling({ ...invitation, ics })!;
  expect(task.to).toEqual(['c@example.org', 'Ben@Example.org']);
  expect(task.ics.match(/STATUS:CANCELLED/g)).toHaveLength(2);
});

it('says what has not reached its guests', () => {
  const showErrorDialog = vi.fn();
  vi.stubGlobal('AppEnv', { showErrorDialog });
  new SendEventInviteTask({ subject: 'Planning' }).onError({
    key: 'send-failed',
    debuginfo: '550 Unknown',
  });
  const message = expect.stringMatching(/550 Unknown$/);
  expect(showErrorDialog.mock.calls[0]![0]).toEqual({ title: 'Planning', message });
  vi.unstubAllGlobals();
});

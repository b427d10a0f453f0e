import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../../testing/client-hub';
import { mailChangesIn, type MailChanges } from '../../../../testing/mail-changes';
import { PageInProcess, removePagePrograms } from '../../../../testing/page-in-process';
import { Account } from '../models/account';
import { Message } from '../models/message';
import type { Task } from './task';

let page: PageInProcess;
let mail: MailChanges;
let EventRSVPTask: typeof import('./event-rsvp-task').EventRSVPTask;

beforeAll(async () => {
  page = await PageInProcess.open();
  mail = await mailChangesIn(page);
  const { DatabaseStore } = await import('../stores/database-store');
  const aliases = ['The shop <shop@example.org>', 'club@example.org'];
  const account = new Account({ id: 'a', emailAddress: 'ann@example.org', name: 'Ann', aliases });
  installHubForAccounts([account], { DatabaseStore });
  ({ EventRSVPTask } = await import('./event-rsvp-task'));
});
afterAll(async () => {
  mail.close();
  await page.close();
  await removePagePrograms();
});

const invitation = [
  ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'METHOD:REQUEST', 'BEGIN:VEVENT', 'UID:1'],
  'DTSTAMP:20250101T000000Z',
  ...['DTSTART:20260105T090000Z', 'SUMMARY:Planning', 'ATTENDEE:mailto:ben@example.org'],
  ...['ATTENDEE;PARTSTAT=NEEDS-ACTION:mailto:Ann@example.org', 'END:VEVENT', 'END:VCALENDAR', ''],
].join('\r\n');
const reply = (accountId: string, icsOriginalData = invitation) =>
  EventRSVPTask.forReplying({
    ...{ accountId, to: 'ben@example.org', messageId: 'm' },
    ...{ icsOriginalData, icsRSVPStatus: 'TENTATIVE' },
  });

it('answers for the account alone', () => {
  const { ics, subject } = reply('a');
  expect(subject).toBe('Tentative: Planning');
  expect(ics).toContain('METHOD:REPLY');
  expect(ics.match(/ATTENDEE.*/g)).toEqual(['ATTENDEE;PARTSTAT=TENTATIVE:mailto:Ann@example.org']);
  // Otherwise a second answer would look as old as the first.
  expect(ics).toMatch(/DTSTAMP:(?!2025)/);
  expect(() => reply('b')).toThrow('could not find an attendee matching account b in this event');
});

it.each([
  ['Ann@example.org', 'Ann', 'ann@example.org'],
  ['shop+fair@example.org', 'The shop', 'shop@example.org'],
  // No name at all, as in other letters from there.
  ['club@example.org', 'club@example.org', 'club@example.org'],
])('answers an invitation to %s as %s <%s>', (guest, senderName, senderEmail) => {
  const answer = reply('a', invitation.replace('Ann@example.org', guest));
  expect(answer).toMatchObject({ senderName, senderEmail });
});

it('answers for each date of a series that has guests of its own', () => {
  const dateFor = (day: number, guest: string) => [
    ...['BEGIN:VEVENT', 'UID:1', `RECURRENCE-ID:202601${day}T090000Z`],
    ...[`DTSTART:202601${day}T100000Z`, 'ATTENDEE:mailto:ben@example.org'],
    ...[`ATTENDEE:mailto:${guest}@example.org`, 'END:VEVENT', ''],
  ];
  const dates = [...dateFor(12, 'ann'), ...dateFor(19, 'cleo')].filter(Boolean);
  const series = invitation.replace('END:VCALENDAR', [...dates, 'END:VCALENDAR'].join('\r\n'));
  const { ics } = reply('a', series);
  expect(ics.match(/(ATTENDEE|RECURRENCE-ID).*/g)).toEqual([
    'ATTENDEE;PARTSTAT=TENTATIVE:mailto:Ann@example.org',
    'RECURRENCE-ID:20260112T090000Z',
    'ATTENDEE;PARTSTAT=TENTATIVE:mailto:ann@example.org',
  ]);
  // Who comes to the others has still declined this one.
  const declined = series.replace(':mailto:ann@', ';PARTSTAT=DECLINED:mailto:ann@');
  expect(reply('a', declined).ics).not.toContain('RECURRENCE-ID');
});

it('notes the answer on the message, as long as that is there', async () => {
  const { Actions } = await import('../actions');
  const queued: Task[] = [];
  Actions.queueTask.listen(task => queued.push(task));
  await reply('a').onSuccess();
  expect(queued).toEqual([]);
  mail.persist(new Message({ id: 'm', accountId: 'a', headerMessageId: 'h' }));
  await reply('a').onSuccess();
  const note = {
    ...{ modelId: 'm', pluginId: 'event-rsvp', value: { status: 'TENTATIVE' }, canBeUndone: false },
  };
  expect(queued).toMatchObject([note]);

  // Also when only the calendar does not take the meeting: a second click would answer once more.
  const showErrorDialog = vi.fn(async () => {});
  vi.stubGlobal('AppEnv', { showErrorDialog });
  reply('a').onError({ key: 'send-failed', debuginfo: 'No such user' });
  reply('a').onError({ key: 'calendar-refused', debuginfo: 'Bad Request' });
  await expect.poll(() => queued).toMatchObject([note, note]);
  expect(showErrorDialog).toHaveBeenLastCalledWith(
    { title: 'The event could not be saved', message: 'Bad Request' },
    expect.anything(),
  );
});

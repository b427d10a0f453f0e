import { expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../../testing/client-hub';
import { Account } from '../models/account';
import { Event } from '../models/event';
import { isSignedByAnother } from '../models/utils/own-message-id';
import { SyncbackEventTask } from './syncback-event-task';

const state = (name: string) => ({ ics: name, recurrenceStart: 1, recurrenceEnd: name.length });

it('writes whole states back and forth', () => {
  const event = new Event({ id: 'e', accountId: 'a', calendarId: 'c', ...state('later') });
  const undoData = state('earlier');
  const task = SyncbackEventTask.forUpdating({ event, undoData, description: 'Moved event' });
  expect([task.canBeUndone, task.description()]).toEqual([true, 'Moved event']);
  const undo = task.createUndoTask();
  expect(undo).toMatchObject({ event: undoData, accountId: 'a', calendarId: 'c' });
  expect(undo.description()).toBe('Undo Moved event');
  // Whatever has happened to the event since then.
  event.ics = 'something else';
  expect(task.createIdenticalTask()).toMatchObject({ event: state('later'), undoData });
  expect(undo.createUndoTask()).toMatchObject({ event: state('later') });

  const created = SyncbackEventTask.forCreating({ event, calendarId: 'c', accountId: 'a' });
  expect([created.canBeUndone, created.description()]).toEqual([false, null]);
  expect(() => created.createUndoTask()).toThrow('Cannot create undo task without undoData');
});

it('invites guests in the name that the account has here', () => {
  // Whoever has added a shared mailbox to the service may have another.
  const account = new Account({ id: 'a', name: 'Ben', emailAddress: 'office@example.org' });
  installHubForAccounts([account]);
  vi.stubGlobal('AppEnv', { config: { get: () => ({ id: 'ben' }) } });
  const guest = ['DTSTART:29990105T110000Z', 'ATTENDEE:mailto:cara@example.org'];
  const lines = ['BEGIN:VEVENT', 'UID:1', 'SUMMARY:Fair', ...guest, 'END:VEVENT'];
  const ics = ['BEGIN:VCALENDAR', ...lines, 'END:VCALENDAR'].join('\r\n');
  const event = new Event({ id: 'e', accountId: 'a', calendarId: 'c', ics });
  const place = { accountId: 'a', calendarId: 'c' };
  const task = SyncbackEventTask.forCreating({ event, ...place, invitesGuests: true });
  task.willBeQueued();
  expect(task.letters).toMatchObject([{ senderName: 'Ben', to: ['cara@example.org'] }]);
  const [{ letterId }] = task.letters as unknown as [{ letterId: string }];
  const isOfAnotherThan = (person: string) => isSignedByAnother(letterId, person);
  expect([isOfAnotherThan('ben'), isOfAnotherThan('ann')]).toEqual([false, true]);
  // Queued once more, it is the same letter.
  task.willBeQueued();
  expect(task.letters).toMatchObject([{ letterId }]);
});

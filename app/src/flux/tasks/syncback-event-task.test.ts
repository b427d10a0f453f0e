import { expect, it } from 'vitest';
import { Event } from '../models/event';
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

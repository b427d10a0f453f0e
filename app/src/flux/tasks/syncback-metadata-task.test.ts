import { expect, it } from 'vitest';
import { Message } from '../models/message';
import { Thread } from '../models/thread';
import { SyncbackMetadataTask } from './syncback-metadata-task';

const thread = new Thread({ id: 't', accountId: 'a' });

it.each([
  [new Date(1_700_000_000_400), 1_700_000_000],
  ['2023-11-14T22:13:20Z', 1_700_000_000],
  [1_700_000_000_600, 1_700_000_001],
  [1_700_000_000, 1_700_000_000],
  [null, null],
])('counts the expiration %j in seconds', (expiration, seconds) => {
  const task = SyncbackMetadataTask.forSaving({
    ...{ model: thread, pluginId: 'snooze', value: { expiration }, undoValue: { expiration } },
  });
  expect([task.value.expiration, task.undoValue!.expiration]).toEqual([seconds, seconds]);
});

it('names the object, and writes the former value back', () => {
  const model = new Message({ id: 'm', accountId: 'a', headerMessageId: 'h' });
  const task = SyncbackMetadataTask.forSaving({
    ...{ model, pluginId: 'send-later', value: { expiration: 9 }, undoValue: { expiration: null } },
  });
  expect(task.toJSON()).toEqual({
    ...{ id: task.id, aid: 'a', status: 'local', pluginId: 'send-later', modelId: 'm' },
    ...{ modelClassName: 'message', modelHeaderMessageId: 'h' },
    ...{ value: { expiration: 9 }, undoValue: { expiration: null } },
    __cls: 'SyncbackMetadataTask',
  });
  const undo = new SyncbackMetadataTask(task.toJSON()).createUndoTask();
  expect(undo).toMatchObject({ value: { expiration: null }, undoValue: { expiration: 9 } });

  const final = SyncbackMetadataTask.forSaving({ model: thread, pluginId: 'x', value: {} });
  expect([task.canBeUndone, final.canBeUndone]).toEqual([true, false]);
  expect(final.toJSON()).toMatchObject({ modelClassName: 'thread', modelHeaderMessageId: null });
  const save = (more: object) => () => SyncbackMetadataTask.forSaving(more as never);
  expect(save({})).toThrow('You must specify a pluginId.');
  expect(save({ pluginId: 'x' })).toThrow('model is null');
});

import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { Readable } from 'node:stream';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { storedFilePath } from '../files/stored-file';
import { acceptMessage } from './task-requests';

const file = { id: 'picture', aid: 'home', filename: 'dot.svg' };
const otherFile = { ...file, id: 'drawing' };
const message = { id: 'm', hMsgId: 'd@x', files: [file, otherFile] };
let folder: string;
/** What the engines have been told. */
let told: any[];
/** Whether the draft is to be sent by itself, as it was heard. */
let schedules: boolean[];
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'draft-order-'));
  told = [];
  schedules = [];
});
afterEach(() => rm(folder, { recursive: true }));

function post(task: object) {
  const mailFolder = (id: string) => join(folder, id);
  const engine = (id: string) => ({
    folder: mailFolder(id),
    log: { hasEnded: () => false },
    database: { rows: () => [{ id: 'm', hasFile: 1 }], object: () => message },
    accept: (line: object) => told.push(line),
  });
  const service = {
    folder: { mailFolder },
    engines: { of: engine },
    mailboxes: { ofPerson: () => true },
    schedules: {
      find: () => undefined,
      momentOf: () => undefined,
      add: () => schedules.push(true),
      endAll: () => schedules.push(false),
    },
  };
  const body = JSON.stringify({ type: 'queue-task', task: { aid: 'work', ...task } });
  const request = Object.assign(Readable.from([Buffer.from(body)]), { headers: {} });
  const exchange = { service, session: {}, mailbox: { id: 'work' }, request };
  return acceptMessage(exchange as never);
}

it('has all that is asked of a draft done in that order, however long its files are on their way', async () => {
  const draft = { hMsgId: 'd@x' };
  const pluginId = 'send-later';
  const value = { expiration: 2_000_000_000, isUndoSend: true, serverScheduled: true };
  const sent = { ...draft, files: [file], metadata: [{ pluginId, value }] };
  const requests = [post({ id: 'sent', __cls: 'SyncbackDraftTask', draft: sent })];
  await vi.waitFor(() => expect(told).toEqual([{ type: 'need-bodies', ids: ['m'] }]));
  const undo = { modelHeaderMessageId: 'd@x', pluginId, value: { expiration: null } };
  requests.push(
    post({ id: 'taken back', __cls: 'SyncbackMetadataTask', ...undo }),
    post({ id: 'written on', __cls: 'SyncbackDraftTask', draft }),
    post({ id: 'sent again', __cls: 'SendDraftTask', draft }),
    post({ id: 'deleted', __cls: 'DestroyDraftTask', messageIds: ['m'] }),
    post({ id: 'deleted again', __cls: 'DestroyDraftTask', messageIds: ['draft-d@x'] }),
  );
  await post({ id: 'other', __cls: 'ChangeStarredTask', threadIds: ['t'] });
  // Not only when the files are there: the message would leave all the same.
  expect(schedules).toEqual([true, false]);

  const path = storedFilePath(join(folder, 'home'), file.id, file.filename);
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, '<svg/>');
  await Promise.all(requests);
  const ids = told.slice(1).map(({ task }) => task.id);
  expect(ids).toEqual([
    'other',
    'sent',
    'taken back',
    'written on',
    'sent again',
    'deleted',
    'deleted again',
  ]);
});

it('looks for the files of a draft at once, however long those of its former text are on their way', async () => {
  const requests = [file, otherFile].map(one =>
    post({ id: one.id, __cls: 'SyncbackDraftTask', draft: { hMsgId: 'd@x', files: [one] } }),
  );
  const request = { type: 'need-bodies', ids: ['m'] };
  await vi.waitFor(() => expect(told).toEqual([request, request]));
  // The later one is there first.
  for (const { id, filename } of [otherFile, file]) {
    const path = storedFilePath(join(folder, 'home'), id, filename);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, '<svg/>');
  }
  await Promise.all(requests);
  expect(told.slice(2).map(({ task }) => task.id)).toEqual([file.id, otherFile.id]);
});

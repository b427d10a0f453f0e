import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { Readable } from 'node:stream';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { storedFilePath } from '../files/stored-file';
import { acceptMessage } from './task-requests';

const file = { id: 'picture', aid: 'home', filename: 'dot.svg' };
const message = { id: 'm', hMsgId: 'd@x', files: [file] };
let folder: string;
/** What the engines have been told. */
let told: any[];
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'draft-order-'));
  told = [];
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
  };
  const body = JSON.stringify({ type: 'queue-task', task: { aid: 'work', ...task } });
  const request = Object.assign(Readable.from([Buffer.from(body)]), { headers: {} });
  const exchange = { service, session: {}, mailbox: { id: 'work' }, request };
  return acceptMessage(exchange as never);
}

it('has a draft saved, sent and deleted in that order, however long its files are on their way', async () => {
  const draft = { hMsgId: 'd@x' };
  const requests = [
    post({ id: 'first', __cls: 'SyncbackDraftTask', draft: { ...draft, files: [file] } }),
  ];
  await vi.waitFor(() => expect(told).toEqual([{ type: 'need-bodies', ids: ['m'] }]));
  // The person has taken the picture out, and written on.
  requests.push(
    post({ id: 'second', __cls: 'SyncbackDraftTask', draft: { ...draft, files: [] } }),
    post({ id: 'sent', __cls: 'SendDraftTask', draft }),
    post({ id: 'gone', __cls: 'DestroyDraftTask', messageIds: ['m'] }),
    post({ id: 'gone too', __cls: 'DestroyDraftTask', messageIds: ['draft-d@x'] }),
  );
  await post({ id: 'other', __cls: 'ChangeStarredTask', threadIds: ['t'] });
  const path = storedFilePath(join(folder, 'home'), file.id, file.filename);
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, '<svg/>');
  await Promise.all(requests);
  const ids = told.slice(1).map(({ task }) => task.id);
  expect(ids).toEqual(['other', 'first', 'second', 'sent', 'gone', 'gone too']);
});

import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { clientDraft } from '../../testing/client-draft';
import { newLocalMail } from '../../testing/local-mail';
import { ConnectionLost } from '../connection/server-connection';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import type { StoredDraft } from './stored-drafts';
import { DraftUploads } from './draft-uploads';

let local: Awaited<ReturnType<typeof newLocalMail>>;
beforeEach(async () => void (local = await newLocalMail()));
afterEach(() => local.remove());

it.each([
  ['has a bad moment', 'Internal error', [true, true, true, false]],
  ['lets nobody delete', 'Permission denied', [false, false, false, false]],
])('asks a server again that %s, but not for ever', async (_, answer, isOwed) => {
  const { drafts } = local.mail;
  const use = () => Promise.reject(new ServerRefusal('SELECT Drafts', answer));
  const parts = { server: { use }, log: { write() {} } };
  const uploads = new DraftUploads({ ...local.mail, ...parts } as unknown as Engine);
  const copy = { path: 'Drafts', uidValidity: 1, uid: 1 };
  const left = { headerMessageId: 'gone@example.org', threadId: '', files: [], digests: [] };
  drafts.remove({ ...left, copies: [copy] });
  for (const expected of isOwed) {
    await drafts.bringNow();
    expect(drafts.removed().length > 0).toBe(expected);
  }
  uploads.end();
});

it('ends an upload that a sent draft no longer needs, and repeats a slow one only after a long pause', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  const { drafts, folders, sentMail, store } = local.mail;
  const folder = { id: 'd', aid: 'a1', role: 'drafts', path: 'Drafts', __cls: 'Folder' } as const;
  store.change('now', change => folders.save(change, folder));
  // A line on which somebody decides when the message has arrived.
  let arrive!: () => void;
  let lose!: (error: Error) => void;
  const append = vi.fn(
    () =>
      new Promise<object>((resolve, reject) => {
        arrive = () => resolve({ uid: append.mock.calls.length });
        lose = reject;
      }),
  );
  const open = {
    uidValidity: 1,
    uidsOfMessageId: async () => [],
    async *summaries() {},
    remove: async () => undefined,
  };
  const session = {
    inFolder: (_path: string, work: (folder: typeof open) => unknown) => work(open),
    offers: () => false,
    append,
    close: () => lose(new ConnectionLost('Closed')),
  };
  const uploader = {
    once: async (_: string, work: (on: typeof session) => unknown) => work(session),
  };
  const log = { write: vi.fn() };
  const parts = {
    uploader,
    server: uploader,
    log,
  };
  const uploads = new DraftUploads({ ...local.mail, ...parts } as unknown as Engine);
  const draft = clientDraft('a1', {
    body: 'photo '.repeat(200_000),
  }) as unknown as StoredDraft['draft'];
  const save = () => drafts.save({ id: 'm', draft, savedAt: Date.now(), copies: [] });
  const after = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000);
  const isGoingUp = (count: number) =>
    vi.waitFor(() => expect(append).toHaveBeenCalledTimes(count), 5000);

  save();
  after(11);
  let tried = drafts.bringNow();
  await isGoingUp(1);
  vi.advanceTimersByTime(60_000);
  arrive();
  await tried;
  save();
  after(11);
  await drafts.bringNow();
  expect(append).toHaveBeenCalledTimes(1);
  after(50);
  tried = drafts.bringNow();
  await isGoingUp(2);
  sentMail.underWay.add(draft.hMsgId);
  drafts.onChange();
  await tried;
  expect(log.write).not.toHaveBeenCalled();
  uploads.end();
  vi.useRealTimers();
});

import { afterEach, beforeEach, expect, it } from 'vitest';
import { newLocalMail } from '../../testing/local-mail';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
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

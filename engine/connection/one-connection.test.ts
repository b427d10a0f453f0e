/*
 * Lets the mail server accept a single connection per user, and checks that reading a folder,
 * fetching a body on request and moving a message all get done over it.
 */
import { expect, it } from 'vitest';
import { EngineBed, letter } from '../../testing/engine-bed';
import type { FolderJSON, MessageJSON, ThreadJSON } from '../model-json';

const bed = new EngineBed({ imap: { settings: 'mail_max_userip_connections = 1' } });
const ann = 'ann@example.org';

it('does everything on one connection where the server allows no more', async () => {
  for (let i = 0; i < 400; i++) bed.server.deliver(ann, letter(`Message ${i}`));
  const engine = await bed.start();
  await engine.waitForObject<ThreadJSON>('Thread');
  // Taken as soon as the first thread shows up, so the body and the move can be asked for while
  // the other messages are still being read.
  const [{ id, threadId }] = bed.stored<MessageJSON>('Message');
  engine.send({ type: 'need-bodies', ids: [id] });
  const folder = bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'archive');
  const task = await engine.perform('ChangeFolderTask', { threadIds: [threadId], folder });
  expect(task.error).toBeUndefined();
  await engine.waitForObject('Message', ({ body }) => body !== undefined);
  // Of the 400 delivered, one has gone to the archive, so the inbox comes to rest at 399.
  await expect
    .poll(() => bed.stored<FolderJSON>('Folder').find(({ role }) => role === 'inbox'), {
      timeout: 25_000,
    })
    .toMatchObject({ localStatus: { busy: false, bodiesPresent: 399, bodiesWanted: 399 } });
  await expect.poll(() => bed.server.imap.network.openConnections).toBe(1);
}, 60_000);

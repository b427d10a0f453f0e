/*
 * Checks that a message which drops out of its folder is queued for the search again, although its
 * text had been indexed. Two messages of one conversation are stored with their bodies and
 * indexed, then one loses its place and the conversation is indexed a second time. The queue is
 * looked at after each indexing.
 */
import { expect, it } from 'vitest';
import { newLocalMail } from '../../testing/local-mail';
import type { Engine } from '../engine';
import type { MessageJSON } from '../model-json';
import { TextStore } from './store-texts';
import { unsearchedMessages } from './unsearched-messages';

it('reads again what the search has lost of a message on its way to another folder', async () => {
  const { mail, database, remove } = await newLocalMail();
  const { store, places, account } = mail;
  const waiting = () => [...unsearchedMessages({ store, account }, 9)].flat();
  const waitingIds = () => waiting().map(({ messageId }) => messageId);
  store.change('now', change => {
    for (const id of ['moved', 'other']) {
      const people = { from: [], to: [], cc: [], bcc: [], replyTo: [], files: [], metadata: [] };
      const folder = { id: 'f', aid: 'a1', role: '', path: 'Work', __cls: 'Folder' };
      const message = { ...people, id, aid: 'a1', threadId: 't', hMsgId: id, date: 1, folder };
      database.run("INSERT INTO EngineMessage (id, accountId, digest) VALUES (?, 'a1', 'd')", id);
      change.saveMessage({ ...message, subject: 'Harbour' } as unknown as MessageJSON);
      change.storeBody(id, `text of ${id}`);
    }
  });
  const texts = new TextStore(mail as unknown as Engine);
  // Without texts to save, `isLast` leaves a single step, the one that writes the search row and
  // notes which messages are searched. The texts then come from the stored bodies.
  const index = () => texts.store([{ threadId: 't', texts: [], missing: [], isLast: true }]);

  await index();
  expect(waitingIds()).toEqual([]);
  store.change('now', change => places.lose(change, 'moved'));
  await index();
  // The lost message is noted as left out, while "other" still has its body and is noted as
  // searched again.
  expect(waitingIds()).toEqual(['moved']);

  remove();
});

/*
 * Plays through Places, on a local mailbox, how a message vanishes from both its folders while a
 * task still means to move one of its two rows.
 */
import { expect, it } from 'vitest';
import { newLocalMail } from '../../testing/local-mail';
import type { ListedMessage } from '../connection/open-folder';
import type { Engine } from '../engine';
import { readHeaders } from '../message';
import { removeLost } from '../sync/lost-messages';
import { takeIn } from '../sync/take-in';

it('leaves nothing of a message that went away while its copy was on its way', async () => {
  const { mail, database, remove } = await newLocalMail();
  const engine = mail as Engine;
  const { store, folders, places, wishes } = engine;
  const headers = readHeaders(Buffer.from('Message-ID: <one@example.org>\r\n\r\n'), {
    time: 0,
    size: 9,
  });
  const summary = { uid: 1, flags: new Set(), headers, arrivedAt: new Date() };
  for (const id of ['work', 'inbox']) {
    store.change('now', change => {
      folders.save(change, { id, aid: 'a1', role: '', path: id, __cls: 'Folder' });
      const read = { folder: folders.reference(id), firstNewUid: 9 };
      takeIn(change, engine, read, summary as unknown as ListedMessage);
    });
  }

  const [original, copy] = ['work', 'inbox'].map(id => places.at(id, 1)!);
  // With this wish for a folder, the next take leaves the copy's row neither lost nor joined,
  // though it has no place.
  wishes.add('task', new Map([[copy!.messageId, { folderId: 'work' }]]));
  store.change('now', change => places.take(change, copy!));
  // Joins the copy into this row, which inherits the wish but no place, so it must still be marked
  // lost.
  store.change('now', change => places.take(change, original!));
  // The extra millisecond puts the limit past the lostAt just set.
  await removeLost(engine, Date.now() + 1);
  expect(database.all('SELECT id FROM Message')).toEqual([]);

  remove();
});

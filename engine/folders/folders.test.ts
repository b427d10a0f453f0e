import { expect, it } from 'vitest';
import { newLocalMail } from '../../testing/local-mail';

it('gives a folder the name of a former one that was looked at until its end', async () => {
  const { mail, database, remove } = await newLocalMail();
  const { store, folders, places } = mail;
  const folder = (id: string) => ({ id, aid: 'a1', role: '', path: id, __cls: 'Folder' }) as const;
  const state = { uidNext: 9, lowestUid: 1, highestModseq: '5', flagsCheckedAt: 0 };
  store.change('now', change => {
    for (const [uidValidity, id] of ['work', 'plans'].entries()) {
      folders.save(change, folder(id));
      folders.beginState(change, id, { ...state, uidValidity });
      const place = { folderId: id, uid: 1, unread: false, starred: false };
      database.run(
        `INSERT INTO EngineMessage (id, accountId, digest) VALUES ('in ${id}', 'a1', 'd')`,
      );
      places.putNew(change, { ...place, messageId: `in ${id}` });
    }
    folders.remove(change, 'work');
    folders.beginState(change, 'work', { ...state, uidValidity: 0 });
  });
  database.run("INSERT INTO EnginePlace VALUES ('work', 1, 'in work', 0, 0)");

  store.change('now', change => folders.rename(change, folders.get('plans')!, folder('work')));
  expect(folders.state('work')).toEqual({ ...state, uidValidity: 1 });
  expect(places.at('work', 1)?.messageId).toBe('in plans');
  const lost = database.all('SELECT id FROM EngineMessage WHERE lostAt IS NOT NULL');
  expect(lost).toEqual([{ id: 'in work' }]);

  remove();
});

it('saves folders later for which there was no room', async () => {
  const { mail, remove } = await newLocalMail();
  const { store, folders } = mail;
  const folder = (id: string) => ({ id, aid: 'a1', role: '', path: id, __cls: 'Folder' }) as const;
  const stored = () => store.database.all<{ id: string }>('SELECT id FROM Folder ORDER BY id');
  store.change('now', change => folders.save(change, folder('work')));
  const bring = (end: () => void) =>
    store.change('now', change => {
      folders.rename(change, folders.get('work')!, folder('plans'));
      folders.save(change, folder('trips'));
      end();
    });
  const fill = () => {
    throw new Error('The disk is full');
  };
  expect(() => bring(fill)).toThrow('full');
  expect(folders.all()).toMatchObject([{ id: 'work' }]);

  bring(() => undefined);
  expect(folders.all()).toMatchObject([{ id: 'plans' }, { id: 'trips' }]);
  expect(stored()).toEqual([{ id: 'plans' }, { id: 'trips' }]);
  remove();
});

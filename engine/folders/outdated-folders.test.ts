import { expect, it } from 'vitest';
import { newLocalMail } from '../../testing/local-mail';
import type { Engine } from '../engine';
import type { MessageJSON } from '../model-json';
import { OutdatedFolders } from './outdated-folders';

it('counts the mail of a folder that has taken the name of another', async () => {
  const { mail, database, remove } = await newLocalMail();
  const { store, folders } = mail;
  const folder = (id: string) => ({ id, aid: 'a1', role: '', path: id, __cls: 'Folder' }) as const;
  const message = (id: string, folderId: string) => {
    const people = { from: [], to: [], cc: [], bcc: [], replyTo: [], files: [], metadata: [] };
    const row = {
      ...people,
      id,
      aid: 'a1',
      threadId: `t-${id}`,
      hMsgId: id,
      date: 1,
      unread: true,
    };
    return { ...row, subject: id, folder: folder(folderId) } as unknown as MessageJSON;
  };
  const counts = () => database.all('SELECT * FROM ThreadCounts ORDER BY categoryId');

  store.change('now', change => {
    for (const id of ['work', 'old']) folders.save(change, folder(id));
    change.saveMessage(message('first', 'work'));
  });
  store.change('now', change => folders.remove(change, 'work'));
  store.change('now', change => {
    folders.save(change, folder('work'));
    change.saveMessage(message('second', 'work'));
  });
  store.change('now', change => change.saveMessage(message('first', 'old')));
  const one = { unread: 1, total: 1 };
  const [old, work] = ['old', 'work'].map(categoryId => ({ categoryId, ...one }));
  expect(counts()).toEqual([old, work]);

  store.change('now', change => folders.remove(change, 'work'));
  store.change('now', change => change.saveMessage(message('second', 'old')));
  await new OutdatedFolders(mail as Engine).refresh();
  expect(counts()).toEqual([{ ...old, unread: 2, total: 2 }]);

  remove();
});

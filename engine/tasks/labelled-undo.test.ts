/*
 * Prepares an undo straight on a local mail store, with no server involved. One message is taken
 * in from three folders in turn, and between these steps a task that moves it to "All" is stored
 * and its inbox place is taken away. The order of the steps makes the case: the undo has to find
 * the notes of that task, and a folder that was read only after them.
 */
import { expect, it } from 'vitest';
import { newLocalMail } from '../../testing/local-mail';
import type { ListedMessage } from '../connection/open-folder';
import type { Engine } from '../engine';
import { readHeaders } from '../message';
import type { FolderRole } from '../model-json';
import { takeIn } from '../sync/take-in';
import { changeFolderTask } from './change-folder-task';
import { StoredTasks } from './stored-tasks';

const headers = readHeaders(Buffer.from('Message-ID: <one@example.org>\r\n\r\n'), {
  time: 0,
  size: 9,
});
const summary = { uid: 1, flags: new Set(), headers, arrivedAt: new Date(), gmailId: '1' };

it('brings new mail back from the archive whose other label has only been read since', async () => {
  const { mail, state, remove } = await newLocalMail();
  const engine = mail as Engine;
  const { store, folders, places } = engine;
  const roles: Record<string, FolderRole> = { INBOX: 'inbox', All: 'all', Important: 'important' };
  const read = (id: string) =>
    store.change('now', change => {
      const seen = { folder: folders.reference(id), firstNewUid: 9 };
      takeIn(change, engine, seen, summary as unknown as ListedMessage);
    });
  store.change('now', change => {
    for (const [id, role] of Object.entries(roles)) {
      folders.save(change, { id, aid: 'a1', role, path: id, __cls: 'Folder' });
    }
  });
  read('INBOX');
  const inbox = places.at('INBOX', 1)!;
  const messageIds = [inbox.messageId];
  const archive = { id: 'task', aid: 'a1', __cls: 'ChangeFolderTask', messageIds };
  const task = { ...archive, v: 1, status: 'local', folder: folders.reference('All') } as const;
  // The notes are made while the inbox is the only known place, and the undo finds them later by
  // the id "task".
  new StoredTasks(state).add(task, changeFolderTask.prepare(task, engine));
  read('All');
  store.change('now', change => places.take(change, inbox));
  // No task has wished the message into "Important", yet that must not pass for somebody's later
  // filing.
  read('Important');

  const folder = folders.reference('INBOX');
  const undo = { ...task, id: 'undo', folder, isUndo: true, undoneTaskId: 'task' };
  expect(changeFolderTask.prepare(undo, engine)).toMatchObject([{ wish: { folderId: 'INBOX' } }]);
  remove();
});

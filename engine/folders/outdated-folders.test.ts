import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { readAccountLine } from '../account';
import { MailDatabase } from '../database/mail-database';
import { migrate } from '../database/migrate';
import { DeltaPrinter } from '../deltas';
import type { Engine } from '../engine';
import { ClientOutput } from '../line-protocol';
import { localMail } from '../local-mail';
import type { MessageJSON } from '../model-json';
import { StateFile } from '../state-file';
import { stateTables } from '../state-tables';
import { OutdatedFolders } from './outdated-folders';

const account = readAccountLine('{"id":"a1","emailAddress":"ann@example.org","settings":{}}');

it('counts the mail of a folder that has taken the name of another', async () => {
  const configDir = mkdtempSync(join(tmpdir(), 'drovan-'));
  const state = await StateFile.open(join(configDir, 'a1.state'), stateTables);
  const database = MailDatabase.open(configDir);
  migrate(database, () => {});
  const output = Object.assign(Object.create(ClientOutput.prototype) as ClientOutput, {
    printPieces() {},
  });
  const mail = localMail(account, state, database, new DeltaPrinter(output));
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

  database.close();
  state.close();
  rmSync(configDir, { recursive: true });
});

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
import { TextStore } from './store-texts';
import { unsearchedMessages } from './unsearched-messages';

const account = readAccountLine('{"id":"a1","emailAddress":"ann@example.org","settings":{}}');

it('reads again what the search has lost of a message on its way to another folder', async () => {
  const configDir = mkdtempSync(join(tmpdir(), 'drovan-'));
  const state = await StateFile.open(join(configDir, 'a1.state'), stateTables);
  const database = MailDatabase.open(configDir);
  migrate(database, () => {});
  const output = Object.assign(Object.create(ClientOutput.prototype) as ClientOutput, {
    printPieces() {},
  });
  const { store, places, ...mail } = localMail(account, state, database, new DeltaPrinter(output));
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
  const texts = new TextStore({ ...mail, store, places } as unknown as Engine);
  const index = () => texts.store([{ threadId: 't', texts: [], missing: [], isLast: true }]);

  await index();
  expect(waitingIds()).toEqual([]);
  store.change('now', change => places.lose(change, 'moved'));
  await index();
  expect(waitingIds()).toEqual(['moved']);

  database.close();
  state.close();
  rmSync(configDir, { recursive: true });
});

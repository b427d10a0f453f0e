import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { readAccountLine } from '../account';
import type { ImapSession } from '../connection/imap-session';
import { MailDatabase } from '../database/mail-database';
import { migrate } from '../database/migrate';
import { DeltaPrinter } from '../deltas';
import { ClientOutput } from '../line-protocol';
import { localMail } from '../local-mail';
import { StateFile } from '../state-file';
import { stateTables } from '../state-tables';
import { readChanges } from './read-changes';
import type { Reading } from './reading';

const account = readAccountLine('{"id":"a1","emailAddress":"ann@example.org","settings":{}}');

it('asks again for marks of messages that came in during the last look', async () => {
  const configDir = mkdtempSync(join(tmpdir(), 'drovan-'));
  const state = await StateFile.open(join(configDir, 'a1.state'), stateTables);
  const database = MailDatabase.open(configDir);
  migrate(database, () => {});
  const output = Object.assign(Object.create(ClientOutput.prototype) as ClientOutput, {
    printPieces() {},
  });
  const engine = localMail(account, state, database, new DeltaPrinter(output));
  const { store, folders } = engine;
  const folder = { id: 'f', aid: 'a1', role: '', path: 'Work', __cls: 'Folder' } as const;
  const begun = { uidValidity: 1, uidNext: 9, lowestUid: 9, highestModseq: '10' };
  store.change('now', change => folders.beginState(change, 'f', { ...begun, flagsCheckedAt: 0 }));

  const asked: string[] = [];
  const look = async (meanwhile: () => void) => {
    const open = {
      ...{ ...begun, highestModseq: '50', exists: 0 },
      async changesSince(modseq: string) {
        asked.push(modseq);
        return { flags: [], vanished: [], highestModseq: '50' };
      },
      async listed() {
        meanwhile();
        return [];
      },
    };
    const session = { inFolder: (_: string, work: (there: object) => unknown) => work(open) };
    const connection = { use: (_: string, work: (there: object) => unknown) => work(session) };
    const reading = { engine, connection, urgency: 'news', folder };
    await readChanges(reading as unknown as Reading<ImapSession>, new Map());
  };
  // They were listed when the count stood where this look begins.
  await look(() => store.change('now', change => folders.lookAgainFrom(change, 'f', '10')));
  await look(() => undefined);
  await look(() => undefined);
  expect(asked).toEqual(['10', '10', '50']);

  database.close();
  state.close();
  rmSync(configDir, { recursive: true });
});

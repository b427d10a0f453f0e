import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { readAccountLine } from '../engine/account';
import { MailDatabase } from '../engine/database/mail-database';
import { migrate } from '../engine/database/migrate';
import { DeltaPrinter } from '../engine/deltas';
import { ClientOutput } from '../engine/line-protocol';
import { localMail } from '../engine/local-mail';
import { StateFile } from '../engine/state-file';
import { stateTables } from '../engine/state-tables';

const account = readAccountLine('{"id":"a1","emailAddress":"ann@example.org","settings":{}}');

export const newConfigDir = () => mkdtempSync(join(tmpdir(), 'drovan-'));

/** The mail of an account in real files, with no server, and no client to be told. */
export async function openLocalMail(configDir: string) {
  const state = await StateFile.open(join(configDir, 'a1.state'), stateTables);
  const database = MailDatabase.open(configDir);
  migrate(database, () => {});
  const output = Object.assign(Object.create(ClientOutput.prototype) as ClientOutput, {
    printPieces() {},
  });
  const mail = localMail(account, state, database, new DeltaPrinter(output));
  const close = () => {
    database.close();
    state.close();
  };
  return { mail, database, state, close };
}

/** The same in a folder of its own, which goes with it. */
export async function newLocalMail() {
  const configDir = newConfigDir();
  const { close, ...opened } = await openLocalMail(configDir);
  const remove = () => {
    close();
    rmSync(configDir, { recursive: true });
  };
  return { ...opened, remove };
}

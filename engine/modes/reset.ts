import { readAccountLine } from '../account';
import { MailDatabase } from '../database/mail-database';
import { ClientInput } from '../line-protocol';
import { StateFile, stateFilePath } from '../state-file';
import { stateTables } from '../state-tables';
import { forgetMail } from './forget-mail';
import type { Mode } from './run';

/** Has an account's mail read again from the server. */
export const reset: Mode = async ({ configDir }) => {
  const account = readAccountLine((await new ClientInput(process.stdin).next()) ?? '');
  // Waits for the account's engine to end: it would go on writing rows.
  const state = await StateFile.open(stateFilePath(configDir, account.id), stateTables);
  const database = MailDatabase.open(configDir);
  try {
    await forgetMail({ configDir, account, state, database });
  } finally {
    database.close();
    state.close();
  }
  return {};
};

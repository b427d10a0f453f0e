import { readAccountLine } from '../account';
import { MailDatabase } from '../database/mail-database';
import { DeltaPrinter } from '../deltas';
import { ClientInput, ClientOutput } from '../line-protocol';
import { localMail } from '../local-mail';
import { StateFile, stateFilePath } from '../state-file';
import { stateTables } from '../state-tables';
import { StoredTasks } from '../tasks/stored-tasks';
import { workFor } from '../tasks/task-table';
import { completeState } from './complete-state';
import { forgetMail } from './forget-mail';
import type { Mode } from './run';

/**
 * Deletes what the database and the disk hold of an account's mail, so that it is read again from
 * the server. What no server holds stays in the state file.
 */
export const reset: Mode = async ({ configDir }) => {
  const account = readAccountLine((await new ClientInput(process.stdin).next()) ?? '');
  // Waits for the account's engine to end: it would go on writing rows.
  const state = await StateFile.open(stateFilePath(configDir, account.id), stateTables);
  const database = MailDatabase.open(configDir);
  try {
    const mail = localMail(
      account,
      state,
      database,
      new DeltaPrinter(new ClientOutput(process.stdout)),
    );
    completeState(mail);
    const tasks = new StoredTasks(state);
    for (const { task, notes } of tasks.unfinished()) {
      // What was only received is for the next engine, like all that comes after this.
      if (notes !== undefined) workFor(task).beforeReset?.(task, notes, mail);
    }
    // The others name messages by ids that lose their meaning now.
    tasks.dropStarted();
    await forgetMail({ configDir, accountId: account.id, state, database });
  } finally {
    database.close();
    state.close();
  }
  return {};
};

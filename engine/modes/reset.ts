import { rmSync } from 'node:fs';
import { readAccountLine } from '../account';
import { cachedFileFolder } from '../bodies/cached-files';
import { removeAccountRows } from '../database/account-rows';
import { MailDatabase } from '../database/mail-database';
import { DeltaPrinter } from '../deltas';
import { ClientInput, ClientOutput } from '../line-protocol';
import { localMail } from '../local-mail';
import type { MessageJSON } from '../model-json';
import { StateFile, stateFilePath } from '../state-file';
import { stateTables } from '../state-tables';
import { StoredTasks } from '../tasks/stored-tasks';
import { workFor } from '../tasks/task-table';
import { completeState } from './complete-state';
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
    const unsent = mail.sentMail.withoutCopy().flatMap(({ draft }) => draft?.files ?? []);
    const stillNeeded = new Set(unsent.map(({ id }) => id));
    await removeAccountRows(database, account.id, messages => {
      for (const file of messages.flatMap(cachedFilesOf)) {
        if (stillNeeded.has(file.id)) continue;
        rmSync(cachedFileFolder(configDir, file), { recursive: true, force: true });
      }
    });
  } finally {
    database.close();
    state.close();
  }
  return {};
};

/** The files of a draft that no server has seen exist only here. */
function cachedFilesOf({ draft, files }: MessageJSON): MessageJSON['files'] {
  return draft ? [] : files;
}

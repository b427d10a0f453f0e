import { SEND_LATER } from '../../app/src/flux/models/send-schedule';
import type { Account } from '../account';
import { DeltaPrinter } from '../deltas';
import { ClientOutput } from '../line-protocol';
import { localMail, type LocalMail } from '../local-mail';
import { StoredTasks } from '../tasks/stored-tasks';
import { workFor } from '../tasks/task-table';
import { completeState } from './complete-state';
import { deleteMail, wasRemoved, type StoredMail } from './delete-mail';

interface ForgottenMail extends Omit<StoredMail, 'accountId'> {
  readonly account: Account;
}

/**
 * Deletes what the database and the disk hold of an account's mail, so that it is read again from the
 * server. What no server holds stays in the state file.
 */
export async function forgetMail({ account, ...stored }: ForgottenMail): Promise<void> {
  const { state, database } = stored;
  const printer = new DeltaPrinter(new ClientOutput(process.stdout));
  const mail = localMail(account, state, database, printer);
  completeState(mail);
  const tasks = new StoredTasks(state);
  for (const { task, notes } of tasks.unfinished()) {
    // What was only received is for the next engine, like all that comes after this.
    if (notes !== undefined) workFor(task).beforeReset?.(task, notes, mail);
  }
  if (wasRemoved(state)) endPastSchedules(mail);
  // The others name messages by ids that lose their meaning now.
  tasks.dropStarted();
  await deleteMail({ ...stored, accountId: account.id });
  state.run('DELETE FROM Forgetting');
}

/** What was to leave while the account was away. The draft stays. */
function endPastSchedules({ metadata }: LocalMail): void {
  for (const { class: className, owner, pluginId } of metadata.passed(Date.now() / 1000)) {
    if (className !== 'Message' || pluginId !== SEND_LATER) continue;
    const schedule = metadata.ofMessage(owner).find(item => item.pluginId === pluginId)!;
    metadata.save({ class: className, owner }, { ...schedule, v: schedule.v + 1, value: null });
  }
}

/**
 * Goes on when that was cut off. The folders would otherwise count as read, and the messages that are
 * gone would never come back. An account that was removed may come back, too, long after its last tasks:
 * what they were to send is for the person to send.
 */
export async function finishForgetting(mail: ForgottenMail): Promise<void> {
  if (mail.state.get('SELECT 1 FROM Forgetting')) await forgetMail(mail);
}

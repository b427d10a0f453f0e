import { ChangeFolderTask, isOwnFolderOfGmail, localized, type Task } from 'quenby-exports';
import { ThreadListStore } from './thread-list-store';

/**
 * The list shows the messages of the open conversation as rows, and whoever deletes one of these deletes the
 * conversation. "Moved to Trash" would not tell them.
 */
export function tellHowManyGo(tasks: readonly Task[]): readonly Task[] {
  const [task, ...others] = tasks;
  if (task instanceof ChangeFolderTask && others.length === 0 && !task.taskDescription) {
    const count = countLeaving(task);
    if (count > 1) {
      task.taskDescription = localized('Moved %@ messages to %@', count, task.folder.shownName);
    }
  }
  return tasks;
}

/** 0 when that is hard to say, or not needed: of several conversations, their number is told. */
function countLeaving(task: ChangeFolderTask): number {
  const { threadIds, previousFolder, folder: target } = task;
  const [threadId, ...others] = threadIds;
  const row = threadId && others.length === 0 && ThreadListStore.dataSource().getById(threadId);
  if (!row || !previousFolder) return 0;
  const messages = row.__messages.filter(({ draft, folder }) => !draft && folder);
  const leaving = messages.filter(({ folder }) => folder.id === previousFolder.id);
  // At Gmail, a message lies in more folders than in the one that it names.
  const mayTakeOthers =
    task.isPreviousGuessed || target.role === 'spam' || isOwnFolderOfGmail(target);
  const areElsewhere = messages.some(
    ({ folder }) => folder.id !== previousFolder.id && folder.role !== 'sent',
  );
  return mayTakeOthers && areElsewhere ? 0 : leaving.length;
}

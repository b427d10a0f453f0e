import {
  Actions,
  CategoryStore,
  ChangeFolderTask,
  ChangeLabelsTask,
  DateUtils,
  DraftFactory,
  Label,
  SendDraftTask,
  TaskFactory,
  localized,
  type Thread,
} from 'quenby-exports';

const SOURCE = 'Snooze Move';

interface Move {
  /** Out of the inbox, or back into it. */
  readonly snooze: boolean;
  readonly description: string;
  /** Their time has come: what was taken out of the folder meanwhile stays where it is. */
  readonly isWaking?: boolean;
}

export function moveThreads(
  threads: readonly Thread[],
  { snooze, description, isWaking = false }: Move,
): void {
  const tasks = TaskFactory.tasksForThreadsByAccountId<ChangeFolderTask | ChangeLabelsTask>(
    threads,
    (own, accountId) => {
      const snoozed = CategoryStore.getCategoryByRole(accountId, 'snoozed');
      const inbox = CategoryStore.getInboxCategory(accountId);
      const [target, left] = snooze ? [snoozed, inbox] : [inbox, snoozed];
      const move = {
        source: SOURCE,
        threads: own,
        taskDescription: description,
        canBeUndone: snooze,
      };
      return snoozed instanceof Label
        ? new ChangeLabelsTask({ ...move, labelsToAdd: [target], labelsToRemove: [left] })
        : new ChangeFolderTask({
            ...move,
            folder: target,
            previousFolder: left,
            ...(isWaking && { onlyFromPrevious: true }),
          });
    },
  );
  Actions.queueTasks(tasks);
}

/** Whether the task has brought conversations back whose time had come. */
export function hasWoken(task: unknown): task is ChangeFolderTask {
  return (
    task instanceof ChangeFolderTask &&
    task.source === SOURCE &&
    task.onlyFromPrevious &&
    task.status === 'complete' &&
    !task.error
  );
}

export function snoozedUntilMessage(date?: Date): string {
  const time = date && DateUtils.format(date, DateUtils.DATE_FORMAT_SHORT);
  return time ? localized('Snoozed %@', time) : localized('Snoozed');
}

/** Draws attention to conversations that are back in the inbox, in the way that the person chose. */
export async function markUnreadOrResurfaceThreads(
  threads: readonly Thread[],
  source: string,
): Promise<void> {
  if (!AppEnv.config.get('core.notifications.unsnoozeToTop')) {
    if (threads.every(({ unread }) => unread)) return;
    const change = { threads, unread: true, source, canBeUndone: false };
    Actions.queueTasks(TaskFactory.tasksForSettingUnread(change));
    return;
  }
  for (const thread of threads) {
    try {
      // A new message brings its conversation to the top in every mail program.
      const draft = await DraftFactory.createDraftForResurfacing(thread, null, reminderText());
      Actions.queueTask(SendDraftTask.forSending(draft, { silent: true }));
    } catch (error) {
      // The others are still to be brought up.
      AppEnv.reportError(error as Error);
    }
  }
}

const reminderText = () =>
  `<p><strong>${localized('Quenby Reminder')}:</strong> ` +
  `${localized('This thread has been moved to the top of your inbox by Quenby.')}</p>` +
  `<p>--${localized('The Quenby Team')}</p>`;

import {
  Actions,
  ComposerExtension,
  DatabaseStore,
  SendDraftTask,
  TaskFactory,
  Thread,
  type Message,
} from 'quenby-exports';

/** Offers to be done with a conversation by answering it. */
export class SendAndArchiveExtension extends ComposerExtension {
  static override sendActions() {
    return [
      {
        // Its key in the settings is made of this, in every language.
        title: 'Send and Archive',
        iconUrl: 'quenby://send-and-archive/images/composer-archive@2x.png',
        isAvailableForDraft: ({ draft }: { draft: Message }) => Boolean(draft.threadId),
        performSendAction: sendAndArchive,
      },
    ];
  }
}

async function sendAndArchive({ draft }: { draft: Message }): Promise<void> {
  Actions.queueTask(SendDraftTask.forSending(draft));
  if (!draft.threadId) return;
  const threads = await DatabaseStore.modelify(Thread, [draft.threadId]);
  Actions.queueTasks(TaskFactory.tasksForArchiving({ source: 'Send and Archive', threads }));
}

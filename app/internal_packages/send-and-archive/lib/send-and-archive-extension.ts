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
        isAvailableForDraft: isInConversation,
        performSendAction: sendAndArchive,
      },
    ];
  }
}

/** Once it is saved, a new message has a thread too: of its own, which nobody wants to archive. */
function isInConversation({ draft }: { draft: Message }): boolean {
  const { threadId, replyToHeaderMessageId, forwardedHeaderMessageId } = draft;
  return Boolean(threadId && (replyToHeaderMessageId || forwardedHeaderMessageId));
}

async function sendAndArchive({ draft }: { draft: Message }): Promise<void> {
  Actions.queueTask(SendDraftTask.forSending(draft));
  if (!isInConversation({ draft })) return;
  const threads = await DatabaseStore.modelify(Thread, [draft.threadId]);
  Actions.queueTasks(TaskFactory.tasksForArchiving({ source: 'Send and Archive', threads }));
}

import {
  DatabaseStore,
  FocusedPerspectiveStore,
  Message,
  messagesShownIn,
  type Thread,
} from 'quenby-exports';

/** The newest first, as far as the mailbox in view shows them. All of them when it shows none. */
export async function shownMessagesOf({ id: threadId }: Thread): Promise<readonly Message[]> {
  const messages = await DatabaseStore.findAll<Message>(Message, { threadId }).order(
    Message.attributes.date.descending(),
  );
  const shown = messagesShownIn(FocusedPerspectiveStore.current().categoriesInView(), messages);
  return shown.length > 0 ? shown : messages;
}

/** Not the answer that somebody is just writing, unless there is nothing else. */
export async function newestMessageOf(thread: Thread): Promise<Message | null> {
  const messages = await shownMessagesOf(thread);
  return messages.find(({ draft }) => !draft) ?? messages[0] ?? null;
}

import { DatabaseStore, Message, type Thread } from 'quenby-exports';

export function newestMessageOf(thread: Thread): PromiseLike<Message | null> {
  return DatabaseStore.findBy<Message>(Message, { threadId: thread.id }).order(
    Message.attributes.date.descending(),
  );
}

import { Message } from '../../models/message';
import { Thread } from '../../models/thread';
import { DatabaseStore } from '../database-store';
import { FocusedPerspectiveStore } from '../focused-perspective-store';
import { messagesShownIn } from '../shown-messages';

/** The message to be answered, or its thread for the last one in it; each as it is or by its id. */
export interface AnswerContext {
  readonly thread?: Thread | null;
  readonly threadId?: string;
  readonly message?: Message | null;
  readonly messageId?: string;
}

export interface AnsweredMessage {
  readonly thread: Thread | null;
  /** With its body, if the sync engine has fetched that. */
  readonly message: Message | null;
}

/** Hidden ones, such as reminders, may be the newest. */
const MOST_LOOKED_AT = 10;

/** Finds what is meant. Either can be missing in the database. */
export async function resolveContext(context: AnswerContext): Promise<AnsweredMessage> {
  const thread = await threadOf(context);
  return { thread, message: thread && (await messageOf(context, thread)) };
}

async function threadOf({ thread, threadId }: AnswerContext): Promise<Thread | null> {
  if (thread) {
    if (thread instanceof Thread) return thread;
    throw new Error(
      'newMessageWithContext: `thread` present, expected a Model. Maybe you wanted to pass `threadId`?',
    );
  }
  if (threadId) return DatabaseStore.find(Thread, threadId);
  throw new Error('newMessageWithContext: `thread` or `threadId` is required.');
}

async function messageOf(
  { message, messageId }: AnswerContext,
  thread: Thread,
): Promise<Message | null> {
  if (message) {
    if (!(message instanceof Message)) {
      throw new Error(
        'newMessageWithContext: `message` present, expected a Model. Maybe you wanted to pass `messageId`?',
      );
    }
    if (typeof message.body === 'string' || !message.id) return message;
    return (await withBody(message.id)) ?? message;
  }
  if (messageId) return withBody(messageId);
  const { threadId, body, date } = Message.attributes;
  const newest = await DatabaseStore.findAll(Message, [threadId.equal(thread.id)])
    .include(body)
    .order(date.descending())
    .limit(MOST_LOOKED_AT);
  const visible = newest.filter(each => !each.isHidden());
  // Spam can refer to any conversation, and whoever answers that does not mean it.
  const inView = messagesShownIn(FocusedPerspectiveStore.current().categoriesInView(), visible);
  const shown = inView.length > 0 ? inView : visible;
  return shown.find(({ draft }) => !draft) ?? shown[0] ?? null;
}

export async function withBody(messageId: string): Promise<Message | null> {
  return DatabaseStore.find(Message, messageId).include(Message.attributes.body);
}

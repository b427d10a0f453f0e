import { Actions, forwardAsAttachment, type Message, type Thread } from 'quenby-exports';
import type { ReplyType } from './message-list-reply-area';
import { saveSource } from './message-source';

/** What the conversation view has open. */
export interface OpenConversation {
  readonly thread: Thread;
  /** The last one that is no draft. */
  readonly lastMessage: Message | undefined;
}

/** Answers and passes on the open conversation, from keys and menus. */
export function threadCommands({ thread, lastMessage }: OpenConversation) {
  const reply = (type: ReplyType) => () =>
    Actions.composeReply({ thread, message: lastMessage, type, behavior: 'prefer-existing' });
  return {
    'core:reply': reply('reply'),
    'core:reply-all': reply('reply-all'),
    'core:forward': () => Actions.composeForward({ thread, message: lastMessage }),
    'core:forward-as-attachment': () => lastMessage && forwardAsAttachment(lastMessage),
    'core:save-as-eml': () => lastMessage && saveSource(lastMessage),
  };
}

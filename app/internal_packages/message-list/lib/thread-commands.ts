import {
  Actions,
  FocusedContentStore,
  forwardAsAttachment,
  Platform,
  type Message,
  type Thread,
} from 'quenby-exports';
import type { ReplyType } from './message-list-reply-area';
import { saveSource } from './message-source';
import { print } from './print';

/** What the conversation view has open. */
export interface OpenConversation {
  readonly thread: Thread;
  /** The last one that is no draft. */
  readonly lastMessage: Message | undefined;
}

/** What is done with the open conversation from keys and menus. */
export function threadCommands(shown: OpenConversation) {
  const reply = (type: ReplyType, popout?: true) => () =>
    Actions.composeReply({ ...meant(shown), type, behavior: 'prefer-existing', popout });
  const onMessage = (act: (message: Message) => void) => () => {
    const { message } = meant(shown);
    if (message) act(message);
  };
  return {
    'core:reply': reply('reply'),
    'core:reply-all': reply('reply-all'),
    'core:forward': () => Actions.composeForward(meant(shown)),
    'core:reply-new-window': reply('reply', true),
    'core:reply-all-new-window': reply('reply-all', true),
    'core:forward-new-window': () => Actions.composeForward({ ...meant(shown), popout: true }),
    'core:forward-as-attachment': onMessage(forwardAsAttachment),
    'core:save-as-eml': onMessage(saveSource),
    'core:print-thread': () => print(shown.thread),
    'core:copy-mailbox-link': () =>
      Platform.clipboardBridge.writeText(meant(shown).thread.getMailboxPermalink()),
  };
}

/**
 * The view follows the focus a moment later. Whoever has gone on by then would write to people of the
 * conversation that they have just left.
 */
export function meant({ thread, lastMessage }: OpenConversation): {
  thread: Thread;
  message?: Message;
} {
  const focused: Thread | null | undefined = FocusedContentStore.focused('thread');
  const isShown = !focused || focused.id === thread.id;
  return isShown ? { thread, message: lastMessage } : { thread: focused };
}

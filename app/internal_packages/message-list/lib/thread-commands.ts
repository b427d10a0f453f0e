import {
  AccountStore,
  Actions,
  DraftFactory,
  GetMessageRFC2822Task,
  Platform,
  SyncbackDraftTask,
  TaskQueue,
  localized,
  type Message,
  type Thread,
} from 'quenby-exports';
import type { ReplyType } from './message-list-reply-area';
import { saveSource } from './message-source';

const { appBridge, filesBridge } = Platform;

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

/** A new message with this one in it, exactly as it was sent. */
async function forwardAsAttachment({ id, accountId, subject }: Message): Promise<void> {
  const folder = `${appBridge.getPath('temp')}/quenby-fwd-${id}`;
  const filePath = `${folder}/Forwarded Message.eml`;
  await filesBridge.makeFolder(folder);
  const download = new GetMessageRFC2822Task({ messageId: id, accountId, filepath: filePath });
  Actions.queueTask(download);
  await TaskQueue.waitForPerformRemote(download);
  if (!(await filesBridge.exists(filePath))) {
    await AppEnv.showErrorDialog(
      localized('Could not download the original message. Please try again.'),
    );
    return;
  }
  const draft = await DraftFactory.createDraft({
    subject: `Fwd: ${subject}`,
    from: [AccountStore.accountForId(accountId)!.defaultMe()],
    accountId,
  });
  const { headerMessageId } = draft;
  const save = new SyncbackDraftTask({ draft });
  Actions.queueTask(save);
  await TaskQueue.waitForPerformLocal(save);
  const onCreated = () => Actions.composePopoutDraft(headerMessageId);
  Actions.addAttachment({ filePath, headerMessageId, onCreated });
}

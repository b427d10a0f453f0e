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
import { newestMessageOf } from './newest-message';

/** Opens a new message that has the conversation's newest one attached, exactly as it came. */
export async function forwardAsAttachment(thread: Thread): Promise<void> {
  const message = await newestMessageOf(thread);
  if (!message) return;
  const filePath = await download(message);
  if (!filePath) {
    const problem = localized('Could not download the original message. Please try again.');
    void AppEnv.showErrorDialog(problem);
    return;
  }
  const { accountId, subject } = message;
  const account = AccountStore.accountForId(accountId);
  const draft = await DraftFactory.createDraft({
    subject: `Fwd: ${subject ?? ''}`,
    accountId,
    ...(account && { from: [account.defaultMe()] }),
  });
  const saving = new SyncbackDraftTask({ draft });
  const isSaved = TaskQueue.waitForPerformLocal(saving);
  Actions.queueTask(saving);
  await isSaved;
  const { headerMessageId } = draft;
  const onCreated = () => Actions.composePopoutDraft(headerMessageId);
  Actions.addAttachment({ filePath, headerMessageId, onCreated });
}

/** Where the file lies; null when the server did not give the message. */
async function download({ id: messageId, accountId }: Message): Promise<string | null> {
  const { filesBridge } = Platform;
  const folder = `${filesBridge.temporaryFolder()}/quenby-fwd-${messageId}`;
  await filesBridge.makeFolder(folder);
  const filepath = `${folder}/Forwarded Message.eml`;
  const task = new GetMessageRFC2822Task({ messageId, accountId, filepath });
  const isOver = TaskQueue.waitForPerformRemote(task);
  Actions.queueTask(task);
  await isOver;
  return (await filesBridge.exists(filepath)) ? filepath : null;
}

import {
  Actions,
  BrowserMessages,
  EmlUtils,
  GetMessageRFC2822Task,
  Platform,
  TaskQueue,
  localized,
  type Message,
} from 'quenby-exports';

const { filesBridge, isBrowser, windowBridge } = Platform;

/** Shows a message exactly as it was sent, in a window of its own. */
export async function showSource(message: Message): Promise<void> {
  if (isBrowser()) return BrowserMessages.showMessageOriginal(message);
  const path = `${await filesBridge.temporaryFolder()}/${message.id}`;
  await writeSource(message, path);
  if (!(await filesBridge.exists(path))) {
    await AppEnv.showErrorDialog(
      localized('Could not retrieve the original message. Please try again.'),
    );
    return;
  }
  windowBridge.openFileViewer(path, `${message.subject} - RFC822`);
}

export async function saveSource(message: Message): Promise<void> {
  if (isBrowser()) return BrowserMessages.downloadMessageEml(message);
  const defaultPath = EmlUtils.defaultEmlFilename(message.subject);
  await AppEnv.showSaveDialog({ title: localized('Save Email'), defaultPath }, async path => {
    if (path) await writeSource(message, path);
  });
}

/** The sync engine has it from the server. Resolves also when that has failed. */
async function writeSource({ id, accountId }: Message, filepath: string): Promise<void> {
  const task = new GetMessageRFC2822Task({ messageId: id, accountId, filepath });
  Actions.queueTask(task);
  await TaskQueue.waitForPerformRemote(task);
}

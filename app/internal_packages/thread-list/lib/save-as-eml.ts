import {
  Actions,
  BrowserMessages,
  EmlUtils,
  GetMessageRFC2822Task,
  Platform,
  localized,
  type Message,
  type Thread,
} from 'quenby-exports';
import { newestMessageOf } from './newest-message';

/** Saves the newest message of each conversation as it came from the server. */
export async function saveAsEml(threads: readonly Thread[]): Promise<void> {
  const newest = await Promise.all(threads.map(newestMessageOf));
  const messages = newest.filter(message => message !== null);
  const [message] = messages;
  if (!message) return;
  if (Platform.isBrowser()) {
    for (const each of messages) await BrowserMessages.downloadMessageEml(each);
    return;
  }
  if (threads.length === 1) {
    const defaultPath = EmlUtils.defaultEmlFilename(message.subject);
    void AppEnv.showSaveDialog({ defaultPath }, path => {
      if (path) save(message, path);
    });
    return;
  }
  const dialog = {
    title: localized('Save .eml files to...'),
    buttonLabel: localized('Save All'),
    properties: ['openDirectory', 'createDirectory'],
  } as const;
  void AppEnv.showOpenDialog(dialog, ([folder]) => {
    if (folder) saveAll(messages, folder);
  });
}

function saveAll(messages: readonly Message[], folder: string) {
  const taken = new Set<string>();
  for (const message of messages) {
    const name = freeName(EmlUtils.defaultEmlFilename(message.subject), taken);
    save(message, `${folder}/${name}`);
  }
}

/** Conversations often have the same subject; none of them may take another one's place. */
function freeName(name: string, taken: Set<string>): string {
  const base = name.replace(/\.eml$/, '');
  let free = name;
  // Some systems do not tell capital letters from small ones.
  for (let number = 2; taken.has(free.toLowerCase()); number++) free = `${base} (${number}).eml`;
  taken.add(free.toLowerCase());
  return free;
}

function save({ id: messageId, accountId }: Message, filepath: string) {
  Actions.queueTask(new GetMessageRFC2822Task({ messageId, accountId, filepath }));
}

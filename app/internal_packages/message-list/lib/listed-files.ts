import { MessageStore, type File, type Message } from 'quenby-exports';

/** The attachments to be listed below a message: those that it does not show by itself. */
export function listedFiles(message: Message): readonly File[] {
  const body = message.body ?? '';
  let files: readonly File[] = message.files.filter(
    ({ contentId }) => !contentId || !body.includes(`cid:${contentId}`),
  );
  for (const extension of MessageStore.extensions()) {
    if (extension.filterMessageFiles) files = extension.filterMessageFiles({ message, files });
  }
  return files;
}

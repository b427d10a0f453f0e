import { MessageStore, contentIdsShownIn, type File, type Message } from 'quenby-exports';

/** The attachments to be listed below a message: those that it does not show by itself. */
export function listedFiles(message: Message): readonly File[] {
  let files: readonly File[] = message.files;
  if (files.some(({ contentId }) => contentId)) {
    const shown = contentIdsShownIn(message.body ?? '');
    files = files.filter(({ contentId }) => !contentId || !shown.has(contentId));
  }
  for (const extension of MessageStore.extensions()) {
    if (extension.filterMessageFiles) files = extension.filterMessageFiles({ message, files });
  }
  return files;
}

import { contentIdsShownIn } from '../../app/src/flux/models/utils/files-in-text';
import type { MessageBody } from '../message';
import type { FileJSON } from '../model-json';

/**
 * The files of a draft that another program has written. Some give a Content-ID to all that they attach, and with one
 * a file would count here as a picture that the person has taken out of the text, and stay behind.
 */
export function filesOfDraft(files: readonly FileJSON[], text: MessageBody): readonly FileJSON[] {
  const shown = contentIdsShownIn(text.plaintext ? '' : text.body);
  return files.map(file => {
    const { contentId, ...attached } = file;
    return shown.has(contentId) ? file : attached;
  });
}

import { ComposerSupport } from 'quenby-component-kit';
import { AttachmentStore, Platform } from 'quenby-exports';

/** Set by the tiles of attachments in our own windows. */
const OWN_FILE_TYPE = 'text/quenby-file-url';
const SCHEME = 'file://';

/** Text that is moved within the editor is none of our business. */
export function holdsFiles({ types }: DataTransfer): boolean {
  if (types.includes(ComposerSupport.FRAGMENT_TYPE)) return false;
  return types.includes('Files') || types.includes(OWN_FILE_TYPE);
}

/** To be read at once: nobody can look into the data after the drop. */
export function filesIn(data: DataTransfer): readonly globalThis.File[] {
  return [...data.files];
}

/**
 * The path of an attachment that is dragged out of a message. A page in a browser could name any file
 * of the computer in this way, so only our own attachments count.
 */
export function attachmentPathIn(data: DataTransfer): string | null {
  const path = data.getData(OWN_FILE_TYPE).split(SCHEME)[1];
  return path && AttachmentStore.isPathOfAttachment(path) ? path : null;
}

export function pathOf(file: globalThis.File): Promise<string> {
  return Platform.filesBridge.pathOf(file, file.name || 'attachment');
}

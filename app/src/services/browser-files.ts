import type { File } from '../flux/models/file';
import { notAvailableYet } from '../platform/missing-operations';

/** What the browser build does with attachments in place of the desktop. */

export type PreviewKind = 'pdf' | 'image' | 'text';

interface FileToPreview {
  readonly file: File;
  readonly url: string;
  onDownload(): void;
}

/** None as long as there are no previews. */
export function browserPreviewKind(_file: File): PreviewKind | null {
  return null;
}

export function openAttachmentPreview(_preview: FileToPreview): void {
  notAvailableYet('openAttachmentPreview');
}

/** Has the browser save something under this name. */
export function browserDownload(_filename: string, _content: Blob | string): void {
  notAvailableYet('browserDownload');
}

/** Lets a page read attachments from the hosted service for a while. */
export function currentFileToken(): string | null {
  return null;
}

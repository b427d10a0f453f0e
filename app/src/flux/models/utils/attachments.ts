/** What tells a file that the sender attached from a picture in their text. */
interface AttachedFile {
  readonly id: string;
  readonly contentId?: string | null;
}

/** Files that the sender attached, rather than pictures that only their own text refers to. */
export function attachmentsAmong<File extends AttachedFile>(files: readonly File[]): File[] {
  return files.filter(file => !file.contentId || file.contentId === file.id);
}

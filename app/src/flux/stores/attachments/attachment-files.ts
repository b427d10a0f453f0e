import type { File } from '../../models/file';

/** A file for a draft, as a path on the desktop or as what the browser has let the person pick. */
export interface DraftAttachment<Source> {
  readonly headerMessageId: string;
  /** Whoever pastes something and sends at once wants it to go along, though it has yet to get a place. */
  readonly source: Source | Promise<Source>;
  /** A picture within the text. */
  readonly inline?: boolean;
  /** What the text calls the picture when it shows there already. */
  readonly contentId?: string;
  readonly onCreated?: (file: File) => void;
}

/**
 * What can be done with attachments, on the desktop and in the browser. None of these fails: the
 * person is told instead.
 */
export interface AttachmentFiles {
  /** Where views find the file; none when there is no such place. */
  placeOf(file: File): string | null;
  /** Whether that place belongs to one of our own attachments. */
  isPlaceOfOurs(place: string): boolean;
  canPreview(file: File): boolean;
  /** Somebody looks at its message. */
  fetch(file: File): void;
  open(file: File): Promise<void>;
  preview(file: File): Promise<void>;
  save(file: File): Promise<void>;
  /** The names or paths of those that were saved; nothing when the person has changed their mind. */
  saveAll(files: readonly File[]): Promise<readonly string[] | undefined>;
  /** Lets the person choose files for a draft. */
  select(headerMessageId: string): Promise<void>;
  /** Called when an attachment has been taken out of its draft. */
  forget(file: File): Promise<void>;
}

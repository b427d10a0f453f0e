import type { File } from '../flux/models/file';
import { AttachmentStore } from '../flux/stores/attachment-store';
import { isBrowser } from '../platform/current-platform';
import { readTextFile } from '../platform/text-files';

/** The text of a calendar file that came with a message. */
export async function readICSAttachment(file: File): Promise<string> {
  const place = AttachmentStore.pathForFile(file);
  if (!place) throw new Error('no relay URL for file');
  if (!isBrowser()) return readTextFile(place);
  const response = await fetch(place);
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return response.text();
}

const texts = new Map<string, Promise<string | null>>();

/** Null when it cannot be read. Lists show the same file again and again. */
export function readICSAttachmentCached(file: File): Promise<string | null> {
  let text = texts.get(file.id);
  if (!text) texts.set(file.id, (text = readICSAttachment(file).catch(() => null)));
  return text;
}

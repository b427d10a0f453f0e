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

/**
 * Null when it cannot be read. Lists show the same file again and again; one that has not arrived yet is
 * looked for anew.
 */
export function readICSAttachmentCached(file: File): Promise<string | null> {
  let text = texts.get(file.id);
  if (!text) {
    text = readICSAttachment(file).catch(() => {
      texts.delete(file.id);
      return null;
    });
    texts.set(file.id, text);
  }
  return text;
}

/** Seconds between looks for a file that the sync engine still has to fetch; the last one repeats. */
const UNTIL_NEXT_LOOK = [1, 2, 5, 15, 60];

/** Reads the file as soon as it is there. Null when nobody wants to know any more. */
export async function arrivingICSAttachment(
  file: File,
  signal: AbortSignal,
): Promise<string | null> {
  for (let look = 0; !signal.aborted; look += 1) {
    const text = await readICSAttachmentCached(file);
    if (text !== null) return signal.aborted ? null : text;
    const seconds = UNTIL_NEXT_LOOK[Math.min(look, UNTIL_NEXT_LOOK.length - 1)]!;
    await new Promise(resolve => setTimeout(resolve, seconds * 1000));
  }
  return null;
}

/** The file that an invitation card shows; null for anything but a list with such a file. */
export function bestICSAttachment(files: unknown): File | null {
  if (!Array.isArray(files)) return null;
  const named = (ending: string) => (file: File) =>
    (file.filename ?? '').toLowerCase().endsWith(ending);
  const list = files as File[];
  return (
    list.find(named('.ics')) ??
    list.find(({ contentType }) => contentType === 'text/calendar') ??
    list.find(named('.vcs')) ??
    null
  );
}

/** Ids of the files whose events are shown: only these need no place among the attachments. */
const shownInvitations = new Set<string>();

export const isShownInvitation = (file: File) => shownInvitations.has(file.id);

export function noteShownInvitation(file: File): void {
  if (shownInvitations.has(file.id)) return;
  shownInvitations.add(file.id);
  AttachmentStore.trigger();
}

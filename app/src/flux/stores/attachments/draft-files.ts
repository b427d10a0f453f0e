import { hub } from '../../../global/hub';
import { localized } from '../../../intl';
import { File } from '../../models/file';
import { generateContentId, generateTempId } from '../../models/utils/temporary-ids';
import type { DraftAttachment } from './attachment-files';

/** Servers refuse larger messages. */
const MOST_BYTES = 25_000_000;

export interface FileFacts {
  readonly filename: string;
  readonly size: number;
  readonly contentType?: string;
}

/** A window that closes does not wait longer for a stick that was pulled out. */
const LONGEST_WAIT_AT_END_MS = 10_000;

/** Files that are being copied, by the draft that gets them. */
const underWay = new Map<string, Set<Promise<boolean>>>();
/** In which order the person has added them. A small one is copied sooner than a large one before it. */
const turns = new Map<string, number>();
let lastTurn = 0;

/** Resolves with whether all files that are being added now have come into the draft. */
export async function filesArrive(headerMessageId: string): Promise<boolean> {
  const files = await Promise.all(underWay.get(headerMessageId) ?? []);
  return files.every(Boolean);
}

/** Whether any draft of this window lacks a file that the person has added. */
export function areFilesArriving(): boolean {
  return underWay.size > 0;
}

/** For the end of the window: without it, the files would be lost. Undefined when none is being added. */
export function lastFilesArrive(): Promise<unknown> | undefined {
  if (!areFilesArriving()) return undefined;
  const limit = new Promise(resolve => setTimeout(resolve, LONGEST_WAIT_AT_END_MS));
  return Promise.race([Promise.all([...underWay.keys()].map(filesArrive)), limit]).then(() =>
    underWay.clear(),
  );
}

/**
 * Adds a file to a draft. Otherwise tells the person why not.
 *
 * @param store puts the content where the draft's attachments are taken from when it is sent
 */
export async function attach<Source>(
  attachment: DraftAttachment<Source>,
  factsOf: (source: Source) => FileFacts | Promise<FileFacts>,
  store: (file: File, source: Source) => Promise<void>,
): Promise<void> {
  const { headerMessageId } = attachment;
  const files = underWay.get(headerMessageId) ?? new Set();
  underWay.set(headerMessageId, files);
  const arrival = bring(attachment, factsOf, store);
  files.add(arrival);
  await arrival;
  files.delete(arrival);
  if (files.size === 0) underWay.delete(headerMessageId);
}

async function bring<Source>(
  { headerMessageId, inline, contentId, onCreated, ...attachment }: DraftAttachment<Source>,
  factsOf: (source: Source) => FileFacts | Promise<FileFacts>,
  store: (file: File, source: Source) => Promise<void>,
): Promise<boolean> {
  const turn = ++lastTurn;
  try {
    const source = await attachment.source;
    const facts = await factsOf(source);
    if (facts.size > MOST_BYTES) {
      throw new Error(
        localized('%@ cannot be attached because it is larger than 25MB.', facts.filename),
      );
    }
    const file = new File({
      ...facts,
      // Macs write accents as letters of their own, which other systems show apart.
      filename: facts.filename.normalize(),
      id: generateTempId(),
      contentId: contentId ?? (inline ? generateContentId() : undefined),
    });
    turns.set(file.id, turn);
    await store(file, source);
    await changeFiles(headerMessageId, files => {
      const size = files.reduce((sum, one) => sum + (one.size ?? 0), file.size);
      if (size >= MOST_BYTES) {
        throw new Error(localized("Sorry, you can't attach more than 25MB of attachments"));
      }
      const next = files.findIndex(({ id }) => (turns.get(id) ?? 0) > turn);
      return files.toSpliced(next === -1 ? files.length : next, 0, file);
    });
    onCreated?.(file);
    return true;
  } catch (error) {
    void AppEnv.showErrorDialog((error as Error).message);
    return false;
  }
}

/** Reads and changes the list in one go, so that several changes at a time do not undo each other. */
export async function changeFiles(
  headerMessageId: string,
  change: (files: readonly File[]) => File[],
): Promise<void> {
  const session = await hub().DraftStore.sessionToWriteIn(headerMessageId);
  if (!session) throw new Error(localized('The draft is no longer there.'));
  session.changes.add({ files: change(session.draft()!.files) });
}

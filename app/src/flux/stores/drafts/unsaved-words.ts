import { filesBridge } from '../../../platform/files-bridge';
import { digestOfText } from '../../models/utils/late-text-id';
import type { SyncbackDraftTask } from '../../tasks/syncback-draft-task';

/**
 * What somebody on a desktop has written since the last save, in a file for each draft. Many systems end all
 * processes at once when the person logs out, and nobody is left then who could ask the page for it.
 */
export interface UnsavedWords {
  /** In milliseconds since 1970. */
  readonly writtenAt: number;
  /** The task that would have saved them, in its JSON form. */
  readonly save: { readonly headerMessageId: string };
}

const folder = () => `${AppEnv.getConfigDirPath()}/unsaved-words`;
const pathFor = (headerMessageId: string) => `${folder()}/${digestOfText(headerMessageId)}.json`;

/** By Message-ID: those of this window that are on disk, or about to be. */
const noted = new Map<string, SyncbackDraftTask>();
/** One file after the other: what is forgotten must not come back with a note that was still under way. */
let lastStep: Promise<void> = Promise.resolve();

function enqueue(step: () => Promise<void>): Promise<void> {
  lastStep = lastStep.then(step).catch(error => AppEnv.reportError(error));
  return lastStep;
}

export function noteWords(save: SyncbackDraftTask): Promise<void> {
  const { headerMessageId } = save;
  const words: UnsavedWords = { writtenAt: Date.now(), save: save.toJSON() as never };
  noted.set(headerMessageId, save);
  return enqueue(async () => {
    await filesBridge.makeFolder(folder());
    await filesBridge.replace(pathFor(headerMessageId), JSON.stringify(words));
  });
}

/** The last that were noted of a draft. To be asked for before it is saved. */
export const notedWords = (headerMessageId: string) => noted.get(headerMessageId);

/** They are saved, or nobody wants them. Those that have come since then stay. */
export async function forgetWords(words: SyncbackDraftTask | undefined): Promise<void> {
  if (!words || noted.get(words.headerMessageId) !== words) return;
  noted.delete(words.headerMessageId);
  await removeWords(pathFor(words.headerMessageId));
}

export function removeWords(path: string): Promise<void> {
  return enqueue(async () => {
    // Those of the last run go as soon as somebody has gone on in the draft.
    if (await filesBridge.exists(path)) await filesBridge.remove(path);
  });
}

/** Those of an earlier run or another window, by the path of their file. */
export async function readWords(): Promise<ReadonlyMap<string, UnsavedWords>> {
  const found = new Map<string, UnsavedWords>();
  if (!(await filesBridge.exists(folder()))) return found;
  for (const name of await filesBridge.listFiles(folder())) {
    const path = `${folder()}/${name}`;
    // Cut off while it was written: the one before it is whole.
    if (!name.endsWith('.json')) await filesBridge.remove(path);
    else found.set(path, JSON.parse(await filesBridge.readText(path)));
  }
  return found;
}

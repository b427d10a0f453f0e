import { readerOf } from '../connection/bulk-reader';
import { isForTooMuch } from '../connection/server-refusal';
import type { Engine } from '../engine';
import type { Folders } from '../folders/folders';
import type { FolderJSON } from '../model-json';
import { readAhead } from '../read-ahead';
import { listOlder, OlderMail, storeOlder, type Portion } from './read-folder';
import type { Reading } from './reading';
import { nextPortion } from './reading-order';

const PORTION = 250;
/** After one that came within so many milliseconds. On a slow line none might come through between two losses. */
const LARGE_PORTION = 500;
const QUICK = 400;
/** Portions. The first ones are small, and lie in many folders. */
const LISTED_AHEAD = 4;

interface Listed {
  readonly reading: Reading;
  readonly portion: Portion;
}

/** A folder of starred mail only repeats what lies in the others. */
export function readableFolders(folders: Folders): FolderJSON[] {
  return folders.all().filter(({ role }) => role !== 'starred');
}

/**
 * Reads all mail that is not known yet, in the order in which people look for it. Returns whether
 * there was any. `mayStore`: until then it is only listed. `onFailure`: one folder that cannot be read
 * does not keep the others from it. `onListed`: the server has told all, and the rest of it is being
 * stored.
 */
export async function readMailbox(
  engine: Engine,
  mayStore: Promise<unknown>,
  isEnded: () => boolean,
  onFailure: (folder: FolderJSON, error: unknown) => void,
  onListed: () => void,
): Promise<boolean> {
  const { folders, places, store } = engine;
  const readable = readableFolders(folders);
  for (const folder of folders.all()) {
    // Every folder begins as one whose mail is still to come.
    if (!readable.includes(folder)) folders.showProgress(folder.id, { busy: false });
  }
  const progress = readable.map(folder => ({
    folder,
    role: folder.role,
    older: new OlderMail(),
    messages: places.count(folder.id),
    isComplete: folders.state(folder.id)?.lowestUid === 1,
    hasFailed: false,
  }));

  let hasRead = false;
  let isQuick = false;
  async function* portions(): AsyncGenerator<Listed> {
    for (;;) {
      const left = progress.filter(({ hasFailed }) => !hasFailed);
      const next = nextPortion(left, isQuick ? LARGE_PORTION : PORTION);
      if (!next && hasRead) onListed();
      if (!next || isEnded()) return;
      const { folder: current, count, goesOn } = next;
      const { folder, older } = current;
      const reading = {
        engine,
        connection: readerOf(engine, older.length),
        urgency: 'background',
        folder,
      } as const;
      try {
        const start = performance.now();
        const portion = await listOlder(reading, older, count, isQuick && goesOn);
        isQuick = performance.now() - start < QUICK;
        current.messages += portion.uids.length;
        current.isComplete = portion.isLast;
        yield { reading, portion };
      } catch (error) {
        current.hasFailed = true;
        onFailure(folder, error);
        if (isForTooMuch(error)) return;
      }
    }
  }

  // The server works on the next portions while this one is stored.
  for await (const { reading, portion } of readAhead(portions(), LISTED_AHEAD)) {
    await mayStore;
    if (isEnded()) break;
    hasRead = true;
    await store.whenRead();
    await storeOlder(reading, portion).catch(error => {
      // Deleted meanwhile, or renamed: then it is read under its new name.
      if (folders.get(reading.folder.id)) throw error;
    });
  }
  return hasRead;
}

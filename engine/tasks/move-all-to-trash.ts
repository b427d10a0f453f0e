import type { OpenFolder } from '../connection/open-folder';
import { UIDS_PER_COMMAND } from '../connection/uid-set';
import type { Engine } from '../engine';
import type { FolderJSON } from '../model-json';

/** Others may go on filing mail there. */
const MOST_LOOKS = 5;

/**
 * Moves all that lies in a folder to the trash, also what nobody has seen yet. Returns whether the server
 * says that nothing is left.
 */
export async function moveAllToTrash(
  path: string,
  trash: FolderJSON,
  engine: Engine,
): Promise<boolean> {
  const { server } = engine;
  for (let looks = 0; looks < MOST_LOOKS; looks++) {
    const uids = await server.use('task', session =>
      session.inFolder(path, open => open.uidsWithDeleted()),
    );
    if (uids.length === 0) return true;
    for (let start = 0; start < uids.length; start += UIDS_PER_COMMAND) {
      const some = uids.slice(start, start + UIDS_PER_COMMAND);
      await server.use('task', session =>
        session.inFolder(path, open => moveSome(open, some, trash, engine)),
      );
    }
  }
  return false;
}

async function moveSome(
  open: OpenFolder,
  uids: readonly number[],
  trash: FolderJSON,
  { folders, ids, places, store }: Engine,
): Promise<void> {
  const folderId = ids.folder(open.path);
  const { uids: newUids } = open.canMove
    ? await open.move(uids, trash.path)
    : await open.copy(uids, trash.path);
  if (!open.canMove) await open.remove(uids);
  if (!folders.isSame(folderId, open)) return;
  store.change('now', change => {
    for (const known of uids) {
      const place = places.at(folderId, known);
      if (!place) continue;
      const uid = newUids?.get(known);
      if (uid !== undefined) places.put(change, { ...place, folderId: trash.id, uid });
      places.take(change, place);
    }
  });
}

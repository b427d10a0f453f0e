import type { ImapSession, ListedFolder } from '../connection/imap-session';
import type { Engine } from '../engine';
import { readHeaders } from '../message';
import type { FolderJSON } from '../model-json';

/** So many messages prove that a folder is the same; some of them may be gone by now. */
const COMPARED = 20;

/**
 * Folders that another program has renamed, by their new path. A renamed folder keeps its numbering,
 * but so may any other one that was made in the same second: its messages have to be the same too.
 */
export async function renamedFolders(
  session: ImapSession,
  engine: Engine,
  listed: readonly ListedFolder[],
): Promise<Map<string, FolderJSON>> {
  const { folders, ids } = engine;
  const present = new Set(listed.map(({ path }) => ids.folder(path)));
  const missing = folders.all().filter(({ id }) => !present.has(id));
  const renamed = new Map<string, FolderJSON>();
  for (const { path, status } of listed) {
    if (missing.length === 0) break;
    if (folders.get(ids.folder(path)) || !status?.uidValidity) continue;
    for (const [index, folder] of missing.entries()) {
      const isSame =
        folders.state(folder.id)?.uidValidity === Number(status.uidValidity) &&
        (await hasMessagesOf(session, engine, path, folder));
      if (!isSame) continue;
      renamed.set(path, folder);
      missing.splice(index, 1);
      break;
    }
  }
  return renamed;
}

async function hasMessagesOf(
  session: ImapSession,
  { places, folders }: Engine,
  path: string,
  { id }: FolderJSON,
): Promise<boolean> {
  const known = places.uidsIn(id).slice(-COMPARED);
  return session.inFolder(path, async open => {
    if (known.length === 0) return open.uidNext === folders.state(id)?.uidNext;
    let found = 0;
    for await (const { uid, headers } of open.summaries(known)) {
      const place = places.at(id, uid);
      const { digest } = readHeaders(headers, { time: 0, size: 0 });
      if (!place || places.digestOf(place.messageId) !== digest) return false;
      found++;
    }
    return found > 0;
  });
}

import type { ImapSession, ListedFolder } from '../connection/imap-session';
import type { Engine } from '../engine';
import { readHeaders } from '../message';
import type { FolderJSON } from '../model-json';
import type { Folders } from './folders';

/** So many messages prove that a folder is the same; some of them may be gone by now. */
const COMPARED = 20;

/**
 * Folders that have been renamed, by their new path; `known` are some of them. A renamed folder keeps its numbering,
 * but so may any other one that was made in the same second: its messages have to be the same too.
 */
export async function renamedFolders(
  session: ImapSession,
  engine: Engine,
  listed: readonly ListedFolder[],
  known: ReadonlyMap<string, FolderJSON>,
): Promise<Map<string, FolderJSON>> {
  const { folders, ids } = engine;
  const renamed = new Map(known);
  // Another folder may have taken the name already.
  const isOther = (id: string, uidValidity: bigint | undefined) =>
    uidValidity && folders.state(id) && !folders.isSame(id, { uidValidity: Number(uidValidity) });
  const explained = new Set([
    ...listed
      .filter(({ path, status }) => !isOther(ids.folder(path), status?.uidValidity))
      .map(({ path }) => ids.folder(path)),
    ...[...known.values()].map(({ id }) => id),
  ]);
  const missing = folders.all().filter(({ id }) => !explained.has(id));
  for (const { path, status } of listed) {
    if (missing.length === 0) break;
    if (folders.get(ids.folder(path)) || renamed.has(path) || !status?.uidValidity) continue;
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
  const moved = movedWithMailbox(listed, folders, renamed);
  if (moved.size === 0) return renamed;
  // By chance the new numbering can look like the old one, and a task would change other messages.
  engine.store.change('soon', change => {
    for (const { id } of moved.values()) folders.forgetNumbering(change, id);
  });
  return new Map([...renamed, ...moved]);
}

/**
 * A provider that moves its mailboxes to other programs may number all folders anew, and write their paths with
 * another beginning or separator. Nothing but the names tells then which one is which.
 */
function movedWithMailbox(
  listed: readonly ListedFolder[],
  folders: Folders,
  renamed: ReadonlyMap<string, FolderJSON>,
): Map<string, FolderJSON> {
  const paths = new Set(listed.map(({ path }) => path));
  const explained = new Set([...renamed.values()].map(({ id }) => id));
  const missing = folders.all().filter(({ id, path }) => !paths.has(path) && !explained.has(id));
  const byName = new Map(missing.map(folder => [plainName(folder.path), folder]));
  const known = new Set([...folders.all().map(({ path }) => path), ...renamed.keys()]);
  return new Map(
    [...paths].flatMap(path => {
      const folder = known.has(path) ? undefined : byName.get(plainName(path));
      return folder ? [[path, folder] as const] : [];
    }),
  );
}

function plainName(path: string): string {
  return path.replace(/[./\\]/g, '/').replace(/^INBOX\//i, '');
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

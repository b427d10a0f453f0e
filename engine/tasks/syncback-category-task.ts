import type { ImapSession, ListedFolder } from '../connection/imap-session';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import { pathOfNewFolder, pathOfRenamedFolder, type KnownPaths } from '../folders/folder-path';
import { makeFolder, noteIfEmpty } from '../folders/make-folder';
import { knowFolders } from '../folders/named-folder';
import { namespaceOfNewFolders } from '../folders/repeating-folders';
import { refreshFolders } from '../folders/refresh-folders';
import type { FolderJSON, TaskJSON } from '../model-json';
import type { TaskWork } from './task-work';

interface SyncbackCategoryTask extends TaskJSON {
  /** As the client thinks that the server would write it. */
  readonly path: string;
  /** Of the folder to rename; without one a new folder is made. */
  readonly existingPath?: string;
}

/** Makes or renames a folder. The client finds it on the finished task, or nothing if that failed. */
export const syncbackCategoryTask: TaskWork<SyncbackCategoryTask, null> = {
  // Not a lane of their own: mail that is moved next may have to wait for the folder.
  lane: 'mail',

  prepare: () => null,

  changeLocally() {
    // Nothing is shown before the server has agreed.
  },

  async changeServer({ path, existingPath }, _notes, engine) {
    await knowFolders(engine);
    const created = await engine.server.use('task', session =>
      existingPath ? rename(session, engine, existingPath, path) : make(session, engine, path),
    );
    // Mail shows its folders' names.
    void engine.findMoved();
    return { created };
  },
};

async function make(session: ImapSession, engine: Engine, wanted: string): Promise<FolderJSON> {
  const path = pathOfNewFolder(wanted, knownPaths(session, await session.list(false)));
  await makeFolder(session, path);
  await refreshFolders(session, engine);
  const made = folderAt(engine, path);
  await noteIfEmpty(session, engine, made);
  return made;
}

async function rename(
  session: ImapSession,
  engine: Engine,
  from: string,
  wanted: string,
): Promise<FolderJSON> {
  const listed = await session.list(false);
  const known = knownPaths(session, listed);
  const to = pathOfRenamedFolder(from, wanted, known);
  const isDone = !known.isThere(from) && known.isThere(to);
  if (!isDone) await session.renameFolder(from, to);
  const pathNow = (path: string) => to + path.slice(from.length);
  const renamed = new Map<string, FolderJSON>();
  const below = from + known.namespace.delimiter;
  const isMoved = ({ path }: { readonly path: string }) => path === from || path.startsWith(below);
  for (const folder of engine.folders.all().filter(isMoved)) {
    renamed.set(pathNow(folder.path), folder);
  }
  // In other programs the person may have hidden some, or have made some a moment ago.
  const hidden = new Set(listed.filter(folder => !folder.isSubscribed).map(({ path }) => path));
  const moved = [...renamed.values(), ...listed.filter(isMoved)].map(({ path }) => path);
  for (const path of new Set([from, ...moved])) {
    if (!hidden.has(path)) await session.moveSubscription(path, pathNow(path));
  }
  await refreshFolders(session, engine, renamed);
  return folderAt(engine, to);
}

function knownPaths(session: ImapSession, listed: readonly ListedFolder[]): KnownPaths {
  const paths = new Set(listed.map(({ path }) => path));
  return { namespace: namespaceOfNewFolders(session, listed), isThere: path => paths.has(path) };
}

function folderAt({ folders, ids }: Engine, path: string): FolderJSON {
  const folder = folders.get(ids.folder(path));
  if (!folder)
    throw new KeyedError('ErrorNonExistantFolder', 'The server does not list the folder');
  return folder;
}

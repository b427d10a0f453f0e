import type { ImapSession, ListedFolder } from '../connection/imap-session';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import { knowFolders } from '../folders/named-folder';
import { refreshFolders } from '../folders/refresh-folders';
import type { FolderJSON, TaskJSON } from '../model-json';
import { moveAllToTrash } from './move-all-to-trash';
import type { TaskWork } from './task-work';
import { thereByThen, type SeenThen } from './there-by-then';

interface DestroyCategoryTask extends TaskJSON {
  readonly path: string;
}

interface Notes {
  /** What was on its way to other folders then, each message with the id of its new one. */
  readonly moves: ReturnType<Engine['wishes']['moves']>;
  /** How far the folders had been read when the person confirmed, by their ids. */
  readonly seen: Readonly<Record<string, SeenThen['seen']>>;
  /** When that was, in Unix milliseconds. */
  readonly time: number;
}

/** Deletes a folder with all that is below it. The mail in them goes to the trash. */
export const destroyCategoryTask: TaskWork<DestroyCategoryTask, Notes> = {
  // What was moved out of the folder before has to have left it.
  lane: 'mail',

  prepare({ path }, { folders, wishes }) {
    // On many servers every other folder lies below it.
    if (path.toUpperCase() === 'INBOX') throw new KeyedError('refused', 'The inbox has to stay.');
    const doomed = folders.all().filter(folder => folder.path.startsWith(path));
    const seen = Object.fromEntries(doomed.map(({ id }) => [id, folders.state(id) ?? null]));
    return { moves: wishes.moves(), seen, time: Date.now() };
  },

  changeLocally() {
    // Nothing is shown before the server has agreed.
  },

  async changeServer({ path }, notes, engine) {
    await knowFolders(engine);
    try {
      const doomed = await engine.server.use('task', session => withAllBelow(session, path));
      const areLabels = await engine.server.use('task', async session =>
        session.offers('X-GM-EXT-1'),
      );
      if (!areLabels && holdsMoved(doomed, notes.moves, engine)) {
        throw new KeyedError('refused', 'Mail is left there that was to be moved out of it.');
      }
      // What a label is taken off stays among all mail.
      const rescue = async (folder: ListedFolder) =>
        areLabels || unlessGone(folder, engine, () => rescueMail(folder, doomed, notes, engine));
      for (const folder of doomed) await rescue(folder);
      for (const folder of doomed) {
        // More may have come while the others were looked at.
        await rescue(folder);
        await unlessGone(folder, engine, () =>
          engine.server.use('task', session => session.deleteFolder(folder.path)),
        );
      }
      await engine.server.use('task', session => refreshFolders(session, engine));
    } finally {
      // Their mail has to be found in the trash. After a refusal some folders may be gone as well.
      void engine.findMoved();
    }
  },
};

/** The lowest ones first. */
async function withAllBelow(session: ImapSession, path: string): Promise<ListedFolder[]> {
  const listed = await session.list(false);
  return listed
    .filter(other => other.path === path || other.path.startsWith(path + other.delimiter))
    .sort((a, b) => b.path.length - a.path.length);
}

/** The server may have refused to move it. It would be deleted although the person has put it elsewhere. */
function holdsMoved(
  doomed: readonly ListedFolder[],
  moves: Notes['moves'],
  { ids, places }: Engine,
): boolean {
  const doomedIds = new Set(doomed.map(({ path }) => ids.folder(path)));
  return moves.some(
    ([messageId, target]) =>
      !doomedIds.has(target) &&
      places.of(messageId).some(({ folderId }) => doomedIds.has(folderId)),
  );
}

/** Afterwards the folder can go. Throws when it still has mail that nobody meant to delete. */
async function rescueMail(
  folder: ListedFolder,
  doomed: readonly ListedFolder[],
  notes: Notes,
  engine: Engine,
): Promise<void> {
  if (folder.flags.has('\\Noselect')) return;
  const trash = engine.folders.withRole('trash');
  const goesToo = ({ path }: FolderJSON) => doomed.some(other => other.path === path);
  const isRescued =
    trash && !goesToo(trash) && !folder.path.startsWith(trash.path + folder.delimiter)
      ? await moveAllToTrash(folder.path, trash, engine)
      : await holdsOnlySeen(folder, notes, engine);
  if (!isRescued) throw new KeyedError('new-mail', 'Mail has just come into the folder.');
}

/** What the person has seen there, or has put there, goes with the folder when there is no trash for it. */
function holdsOnlySeen(
  { path }: ListedFolder,
  { moves, seen, time }: Notes,
  { ids, places, server }: Engine,
): Promise<boolean> {
  const id = ids.folder(path);
  const isPutThere = (uid: number) => {
    const messageId = places.at(id, uid)?.messageId;
    return moves.some(([moved, folderId]) => moved === messageId && folderId === id);
  };
  return server.use('task', session =>
    session.inFolder(path, async open => {
      const uids = await open.uids();
      const old = new Set(await thereByThen(open, uids, { seen: seen[id] ?? null, time }));
      return uids.every(uid => old.has(uid) || isPutThere(uid));
    }),
  );
}

/** Another computer may have been quicker, or we before the connection was lost. */
async function unlessGone(
  { path }: ListedFolder,
  { server }: Engine,
  work: () => Promise<void>,
): Promise<void> {
  try {
    await work();
  } catch (error) {
    if (!(error instanceof ServerRefusal)) throw error;
    const listed = await server.use('task', session => session.list(false));
    // A mere name on the way to other folders goes with the last of them.
    const isThere = listed.some(other => other.path === path && !other.flags.has('\\Noselect'));
    if (isThere) throw error;
  }
}

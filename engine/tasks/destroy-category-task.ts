import type { ImapSession, ListedFolder } from '../connection/imap-session';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import { refreshFolders } from '../folders/refresh-folders';
import type { TaskJSON } from '../model-json';
import type { TaskWork } from './task-work';

interface DestroyCategoryTask extends TaskJSON {
  readonly path: string;
}

interface Notes {
  /** What was on its way to other folders then, each message with the id of its new one. */
  readonly moves: ReturnType<Engine['wishes']['moves']>;
}

/** Deletes a folder with all that is below it. */
export const destroyCategoryTask: TaskWork<DestroyCategoryTask, Notes> = {
  // What was moved out of the folder before has to have left it.
  lane: 'mail',

  prepare({ path }, { wishes }) {
    // On many servers every other folder lies below it.
    if (path.toUpperCase() === 'INBOX') throw new KeyedError('refused', 'The inbox has to stay.');
    return { moves: wishes.moves() };
  },

  completeNotes: notes => ({ moves: [], ...notes }),

  changeLocally() {
    // Nothing is shown before the server has agreed.
  },

  async changeServer({ path }, { moves }, engine) {
    try {
      await engine.server.use('task', async session => {
        const doomed = await withAllBelow(session, path);
        if (holdsMoved(doomed, moves, engine)) {
          throw new KeyedError('refused', 'Mail is left there that was to be moved out of it.');
        }
        for (const folder of doomed) await deleteFolder(session, folder);
        await refreshFolders(session, engine);
      });
    } finally {
      // Their mail goes too, unless it turns up elsewhere. After a refusal some may be gone as well.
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

async function deleteFolder(session: ImapSession, { path, flags }: ListedFolder): Promise<void> {
  try {
    await session.deleteFolder(path);
  } catch (error) {
    // A mere name on the way to other folders goes with the last of them.
    if (!(error instanceof ServerRefusal) || !flags.has('\\Noselect')) throw error;
  }
}

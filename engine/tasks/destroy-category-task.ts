import type { ImapSession } from '../connection/imap-session';
import { ServerRefusal } from '../connection/server-refusal';
import { KeyedError } from '../error-keys';
import { refreshFolders } from '../folders/refresh-folders';
import type { TaskJSON } from '../model-json';
import type { TaskWork } from './task-work';

interface DestroyCategoryTask extends TaskJSON {
  readonly path: string;
}

/** Deletes a folder with all that is below it. */
export const destroyCategoryTask: TaskWork<DestroyCategoryTask, null> = {
  // What was moved out of the folder before has to have left it.
  lane: 'mail',

  prepare({ path }) {
    // On many servers every other folder lies below it.
    if (path.toUpperCase() === 'INBOX') throw new KeyedError('refused', 'The inbox has to stay.');
    return null;
  },

  changeLocally() {
    // Nothing is shown before the server has agreed.
  },

  async changeServer({ path }, _notes, engine) {
    try {
      await engine.server.use('task', async session => {
        await deleteWithAllBelow(session, path);
        await refreshFolders(session, engine);
      });
    } finally {
      // Their mail goes too, unless it turns up elsewhere. After a refusal some may be gone as well.
      void engine.findMoved();
    }
  },
};

async function deleteWithAllBelow(session: ImapSession, path: string): Promise<void> {
  const listed = await session.list(false);
  const doomed = listed
    .filter(other => other.path === path || other.path.startsWith(path + other.delimiter))
    .sort((a, b) => b.path.length - a.path.length);
  for (const folder of doomed) {
    try {
      await session.deleteFolder(folder.path);
    } catch (error) {
      // A mere name on the way to other folders goes with the last of them.
      if (!(error instanceof ServerRefusal) || !folder.flags.has('\\Noselect')) throw error;
    }
  }
}

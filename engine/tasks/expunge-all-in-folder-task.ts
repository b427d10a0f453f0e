import type { OpenFolder } from '../connection/open-folder';
import { UIDS_PER_COMMAND } from '../connection/uid-set';
import type { Engine } from '../engine';
import { KeyedError } from '../error-keys';
import { findNamedFolder, knowFolders } from '../folders/named-folder';
import type { FolderReference, TaskJSON } from '../model-json';
import type { TaskWork } from './task-work';
import { thereByThen, type SeenThen } from './there-by-then';

interface ExpungeAllInFolderTask extends TaskJSON {
  readonly folder: FolderReference;
}

/** What lay in the folder when the person emptied it: nothing else is meant. */
interface Notes extends SeenThen {
  /** Shown there, though the server had still to be told. */
  readonly coming: readonly string[];
  /** UIDs of what was shown elsewhere already. Should the server refuse to move it, it stays. */
  readonly leaving: readonly number[];
}

/** Deletes all messages of a folder for good. */
export const expungeAllInFolderTask: TaskWork<ExpungeAllInFolderTask, Notes> = {
  lane: 'folders',
  after: ['mail'],

  prepare({ folder }, engine) {
    const { id } = findNamedFolder(engine, folder);
    const seen = engine.folders.state(id) ?? null;
    const moves = engine.wishes.moves();
    const coming = moves.filter(([, folderId]) => folderId === id).map(([messageId]) => messageId);
    const leaving = moves
      .filter(([, folderId]) => folderId !== id)
      .flatMap(([messageId]) => engine.places.of(messageId))
      .filter(({ folderId }) => folderId === id)
      .map(({ uid }) => uid);
    return { seen, coming, leaving, time: Date.now() };
  },

  changeLocally() {
    // The folder empties as the server does it.
  },

  async changeServer(task, { seen, coming, leaving, time }, engine) {
    await knowFolders(engine);
    const folder = findNamedFolder(engine, task.folder);
    const inFolder = <T>(work: (open: OpenFolder) => Promise<T>) =>
      engine.server.use('task', session =>
        session.inFolder(folder.path, open => {
          if (!seen || seen.uidValidity === open.uidValidity) return work(open);
          throw new KeyedError('failed', 'The server has numbered the messages anew.');
        }),
      );
    const arrived = coming
      .flatMap(id => engine.places.of(id))
      .filter(({ folderId }) => folderId === folder.id);
    const arrivedUids = new Set(arrived.map(({ uid }) => uid));
    const spared = new Set(leaving);
    const doomed = await inFolder(async open => {
      const uids = (await open.uids()).filter(uid => !spared.has(uid));
      const old = await thereByThen(open, uids, { seen, time });
      return [...new Set([...old, ...uids.filter(uid => arrivedUids.has(uid))])];
    });
    for (let start = 0; start < doomed.length; start += UIDS_PER_COMMAND) {
      const uids = doomed.slice(start, start + UIDS_PER_COMMAND);
      await inFolder(open => open.remove(uids));
      await takeAll(uids, folder, engine);
    }
    // There may be room now for what the server has refused.
    void engine.drafts.bringNow();
    void engine.sentMail.bringCopies();
    // Their rows go once it is certain that no other folder holds them.
    void engine.findMoved();
  },
};

async function takeAll(
  uids: readonly number[],
  { id }: FolderReference,
  { places, store }: Engine,
): Promise<void> {
  await store.changeSlowly(uids, (change, uid) => {
    const place = places.at(id, uid);
    if (place) places.take(change, place);
  });
}

import type { OpenFolder } from '../connection/open-folder';
import { ConnectionLost } from '../connection/server-connection';
import { UIDS_PER_COMMAND } from '../connection/uid-set';
import type { Engine } from '../engine';
import type { MailChange } from '../mail/mail-change';
import { findNamedFolder } from '../folders/named-folder';
import type { Place } from '../mail/places';
import type { FolderReference } from '../model-json';
import { findInFolder } from './find-in-folder';
import { exchangeLabels } from './label-moves';
import { inTheirFolders, type MessageNote } from './message-notes';

const MOST_TRIES = 3;

/**
 * Moves messages on the server, from wherever they lie now. Returns the ids of those that were brought there.
 *
 * @param isLeft whether the message is to leave that place
 */
export async function moveMessages(
  notes: readonly MessageNote[],
  wanted: FolderReference,
  engine: Engine,
  isRepeat: boolean,
  isLeft: (place: Place) => boolean = () => true,
): Promise<ReadonlySet<string>> {
  const brought = new Set<string>();
  // While the messages are looked for, the folder may turn out to have another name.
  const target = () => findNamedFolder(engine, wanted);
  const areLabels = await engine.server.use('task', async session => session.offers('X-GM-EXT-1'));
  for (let tries = 1; ; tries++) {
    try {
      if (areLabels) {
        await exchangeLabels(notes, target, engine, isLeft, brought);
        await findInFolder(
          notes.filter(({ id }) => brought.has(id)),
          target(),
          engine,
        );
        return brought;
      }
      // A try that was cut off may have come far: a second copy would be worse than a slow move.
      if (isRepeat || tries > 1) {
        await findInFolder(notes, target(), engine);
        for (const { id } of notes) if (liesIn(target().id, id, engine)) brought.add(id);
      }
      await moveFromTheirFolders(notes, target, engine, isLeft, brought);
      // Not every server tells the new numbers.
      await findInFolder(notes, target(), engine);
      return brought;
    } catch (error) {
      if (!(error instanceof ConnectionLost) || tries === MOST_TRIES) throw error;
    }
  }
}

async function moveFromTheirFolders(
  notes: readonly MessageNote[],
  findTarget: () => FolderReference,
  engine: Engine,
  isLeft: (place: Place) => boolean,
  brought: Set<string>,
): Promise<void> {
  const work = async (open: OpenFolder, placesThere: readonly Place[]) => {
    const target = findTarget();
    if (placesThere[0].folderId === target.id) return;
    const leaving = placesThere.filter(isLeft);
    const hasArrived = ({ messageId }: Place) => liesIn(target.id, messageId, engine);
    const arrived = leaving.filter(hasArrived);
    const waiting = leaving.filter(place => !hasArrived(place));
    for (let start = 0; start < waiting.length; start += UIDS_PER_COMMAND) {
      const some = waiting.slice(start, start + UIDS_PER_COMMAND);
      for (const { messageId } of await move(open, some, target, engine)) brought.add(messageId);
    }
    if (arrived.length > 0) {
      await open.remove(arrived.map(({ uid }) => uid));
      engine.store.change('now', change => takeAll(change, arrived, engine));
      for (const { messageId } of arrived) brought.add(messageId);
    }
  };
  await inTheirFolders(notes, engine, work, 'once');
}

function liesIn(folderId: string, messageId: string, { places }: Engine): boolean {
  return places.of(messageId).some(place => place.folderId === folderId);
}

/** Returns from where messages have come. */
async function move(
  open: OpenFolder,
  places: readonly Place[],
  target: FolderReference,
  engine: Engine,
): Promise<readonly Place[]> {
  const uids = places.map(({ uid }) => uid);
  const { uids: newUids } = open.canMove
    ? await open.move(uids, target.path)
    : await open.copy(uids, target.path);
  // Somebody else may have been quicker. Not every server tells.
  const moved = newUids ? places.filter(({ uid }) => newUids.has(uid)) : places;
  engine.store.change('now', change => {
    for (const place of moved) {
      const uid = newUids?.get(place.uid);
      if (uid !== undefined) engine.places.put(change, { ...place, folderId: target.id, uid });
    }
    if (open.canMove) takeAll(change, moved, engine);
  });
  if (open.canMove) return moved;
  await open.remove(moved.map(({ uid }) => uid));
  engine.store.change('now', change => takeAll(change, moved, engine));
  return moved;
}

function takeAll(change: MailChange, places: readonly Place[], engine: Engine): void {
  for (const place of places) engine.places.take(change, place);
}

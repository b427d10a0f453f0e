import type { OpenFolder } from '../connection/open-folder';
import { UIDS_PER_COMMAND } from '../connection/uid-set';
import type { Engine } from '../engine';
import { isShownApart } from '../folders/shown-apart';
import type { Place } from '../mail/places';
import type { Wish } from '../mail/wishes';
import type { FolderReference, FolderRole, MessageJSON } from '../model-json';
import { inTheirFolders, noteOf, type ChoosePlaces, type MessageNote } from './message-notes';

/**
 * At Gmail folders are labels: one message lies in several. A move takes one of them off and gives another; all that
 * the person has filed otherwise stays. Only spam and deleted mail have no labels.
 */

/** What the server gives by itself, and nobody else can. Taken off, it would be gone for good. */
const GIVEN_BY_SERVER: readonly FolderRole[] = ['sent', 'drafts', 'starred', 'all'];

export function foldersOf({
  folder,
  otherFolders = [],
}: Pick<MessageJSON, 'folder' | 'otherFolders'>): readonly FolderReference[] {
  return [folder, ...otherFolders];
}

/** The message gets one label for another. `left`: one of its folders. */
export function noteOfExchange(
  message: MessageJSON,
  left: FolderReference,
  folderId: string,
  engine: Engine,
): MessageNote {
  const leaves = GIVEN_BY_SERVER.includes(left.role) ? null : left.id;
  const labels = foldersOf(message).flatMap(({ id }) => (id === left.id ? [] : [id]));
  return {
    ...noteOf(message, { folderId, leaves }, engine),
    folderId: left.id,
    folderPath: left.path,
    // What others take out of that folder stays where they put it, whichever labels it keeps. Nobody can take it out
    // of all mail.
    expectedIn: [...engine.wishes.folderIdsOf(message.id), ...(left.role === 'all' ? labels : [])],
    labels,
  };
}

/** What gives a message back the label that it had before, and leaves those that it had all the while. */
export function undoOfExchange(
  { folderId, labels = [], wish }: MessageNote,
  { folders }: Engine,
): Wish {
  const target = wish.folderId === undefined ? undefined : folders.current(wish.folderId);
  const hadBefore = !target || target.role === 'all' || labels.includes(target.id);
  const alsoIn = labels.filter(id => {
    const folder = folders.current(id);
    return folder && !GIVEN_BY_SERVER.includes(folder.role);
  });
  return {
    folderId,
    leaves: hadBefore ? null : target.id,
    ...(target && isShownApart(target) && { alsoIn }),
  };
}

/**
 * The server's half, also for what was noted while no folder was known. `brought` takes in the ids of those that
 * have got the label.
 */
export async function exchangeLabels(
  notes: readonly MessageNote[],
  findTarget: () => FolderReference,
  engine: Engine,
  isMeant: (place: Place) => boolean,
  brought: Set<string>,
): Promise<void> {
  const { folders, places } = engine;
  const leftById = new Map(
    notes.map(({ folderId, id, wish }) => {
      const left = wish.leaves === undefined ? folderId : wish.leaves;
      return [id, left === null ? undefined : folders.current(left)?.id];
    }),
  );
  // It is the same message in all of them.
  const chooseOne: ChoosePlaces = ({ id }, known) => {
    const isAll = ({ folderId }: Place) => folders.get(folderId)?.role === 'all';
    const left = known.find(({ folderId }) => folderId === leftById.get(id));
    return [left ?? known.find(isAll) ?? known[0]].filter(place => place !== undefined);
  };
  const work = async (open: OpenFolder, placesThere: readonly Place[]) => {
    const wanted = findTarget();
    // Back among all mail, a message lies there by itself.
    const all = GIVEN_BY_SERVER.includes(wanted.role) && folders.withRole('all');
    const target = all || wanted;
    const source = folders.get(placesThere[0]!.folderId);
    if (!source || source.id === target.id) return;
    const isLeft = ({ messageId }: Place) =>
      isShownApart(source) ||
      isShownApart(target) ||
      // Nothing but spam and deleted mail is missing there.
      (source.role !== 'all' && leftById.get(messageId) === source.id);
    const hasLabel = ({ messageId }: Place) =>
      target.role === 'all' || places.of(messageId).some(({ folderId }) => folderId === target.id);
    const meant = placesThere.filter(isMeant);
    const moving = meant.filter(isLeft);
    const copying = meant.filter(place => !isLeft(place) && !hasLabel(place));
    for (let start = 0; start < moving.length; start += UIDS_PER_COMMAND) {
      await give('move', open, moving.slice(start, start + UIDS_PER_COMMAND), target, engine);
    }
    for (let start = 0; start < copying.length; start += UIDS_PER_COMMAND) {
      await give('copy', open, copying.slice(start, start + UIDS_PER_COMMAND), target, engine);
    }
    for (const { messageId } of [...moving, ...copying]) brought.add(messageId);
  };
  await inTheirFolders(notes, engine, work, 'once', chooseOne);

  const others = new Set(notes.flatMap(({ wish }) => wish.alsoIn ?? []));
  for (const folderId of others) {
    const folder = folders.current(folderId);
    if (!folder) continue;
    const having = notes
      .filter(({ wish }) => wish.alsoIn?.includes(folderId))
      .map(note => ({ ...note, wish: { folderId, leaves: null } }));
    await exchangeLabels(having, () => folder, engine, isMeant, new Set());
  }
}

/** A move is never made of "deleted" and EXPUNGE here: what that does is for the person to set. */
async function give(
  how: 'copy' | 'move',
  open: OpenFolder,
  known: readonly Place[],
  target: FolderReference,
  { places, store }: Engine,
): Promise<void> {
  const uids = known.map(({ uid }) => uid);
  const { uids: newUids } = await open[how](uids, target.path);
  store.change('now', change => {
    for (const place of known) {
      const uid = newUids?.get(place.uid);
      if (uid !== undefined) places.put(change, { ...place, folderId: target.id, uid });
      if (how === 'move') places.take(change, place);
      if (!isShownApart(target)) continue;
      // The server has taken off all the others.
      for (const other of places.of(place.messageId)) {
        if (other.folderId !== target.id) places.take(change, other);
      }
    }
  });
}

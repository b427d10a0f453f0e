import type { OpenFolder } from '../connection/open-folder';
import { ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import type { MailChange } from '../mail/mail-change';
import { groupByFolder, type Place } from '../mail/places';
import type { Wish } from '../mail/wishes';
import type { FolderJSON, MessageJSON, TaskJSON } from '../model-json';
import { findInFolder } from './find-in-folder';
import { StoredTasks } from './stored-tasks';

/** Each finds what was moved up to then. Two other computers may be at the same message. */
const MOST_LOOKS = 3;

/** The fields by which every change of mail names its messages. */
export interface MailTask extends TaskJSON {
  readonly threadIds?: readonly string[];
  readonly messageIds?: readonly string[];
  readonly isUndo?: boolean;
  /** Older clients leave it out. */
  readonly undoneTaskId?: string;
}

/** A message before a task changed it, and how it is to be. */
export interface MessageNote {
  readonly id: string;
  readonly hMsgId: string;
  readonly digest: string;
  readonly folderId: string;
  readonly folderPath: string;
  readonly unread: boolean;
  readonly starred: boolean;
  readonly wish: Wish;
  /** When the person decided, in Unix milliseconds. Former notes lack this and the next. */
  readonly time?: number;
  /** Where the server had it then, and where earlier tasks were still to bring it. */
  readonly expectedIn?: readonly string[];
  /** Where folders are labels: the others that it had. */
  readonly labels?: readonly string[];
}

export function noteOf(message: MessageJSON, wish: Wish, { places, wishes }: Engine): MessageNote {
  const { id, hMsgId, folder, unread, starred } = message;
  return {
    id,
    hMsgId,
    digest: places.digestOf(id),
    unread,
    starred,
    wish,
    folderId: folder.id,
    folderPath: folder.path,
    time: Date.now(),
    expectedIn: [
      ...places.shownPlaces(id).map(({ folderId }) => folderId),
      ...wishes.folderIdsOf(id),
    ],
  };
}

/** The same message where it has another row. */
function twinsOf(
  { id, hMsgId, digest }: Pick<MessageNote, 'id' | 'hMsgId' | 'digest'>,
  { places, store }: Engine,
): readonly MessageJSON[] {
  return store
    .messagesNamed(hMsgId)
    .filter(other => other.id !== id && places.digestOf(other.id) === digest);
}

/**
 * What an undo restores: of each message that the undone task has changed only what that task
 * changes, and nothing of what another program has filed since. Nothing when that was undone before, or is no
 * longer known: by its own words an undo would take along what the task had left alone. undefined for other tasks.
 */
export function notesOfUndo(
  task: MailTask,
  engine: Engine,
  restored: (before: MessageNote) => Wish,
): MessageNote[] | undefined {
  if (!task.isUndo) return undefined;
  const isUndone = (other: MailTask) =>
    task.undoneTaskId === undefined
      ? other.__cls === task.__cls &&
        !other.isUndo &&
        haveSame(other.threadIds, task.threadIds) &&
        haveSame(other.messageIds, task.messageIds)
      : other.id === task.undoneTaskId;
  const undone = new StoredTasks(engine.state).notesToUndo(isUndone);
  if (!undone) return [];
  const isFiledSince = filedSince([undone.notes, ...undone.since], engine);
  return (undone.notes as MessageNote[]).flatMap(note => {
    const wish = restored(note);
    const message = engine.store.message(note.id);
    if (message) {
      const isLeftAlone = wish.folderId !== undefined && isFiledSince(message);
      return isLeftAlone ? [] : [noteOf(message, wish, engine)];
    }
    const expectedIn = [...(note.expectedIn ?? []), note.wish.folderId ?? note.folderId];
    return [{ ...note, wish, time: Date.now(), expectedIn }];
  });
}

/** Whether a message lies where none of the tasks from here has brought it. */
function filedSince(
  notesOfTasks: readonly unknown[],
  { folders, places }: Engine,
): (message: MessageJSON) => boolean {
  const brought = new Set<string>();
  const keyOfFolder = (id: string, folderId: string) =>
    `${id} ${folders.current(folderId)?.id ?? folderId}`;
  // Tasks of other kinds note other things.
  const notes = notesOfTasks.filter(Array.isArray).flat() as readonly Partial<MessageNote>[];
  for (const { id = '', wish } of notes) {
    if (wish?.folderId) brought.add(keyOfFolder(id, wish.folderId));
  }
  return ({ id, folder, otherFolders = [] }) => {
    // Where folders are labels, it may show one that it has had all the while, or that was only read since.
    const shownIn = [folder, ...otherFolders].map(other => other.id);
    const lyingIn = [...shownIn, ...places.of(id).map(({ folderId }) => folderId)];
    return !lyingIn.some(folderId => brought.has(keyOfFolder(id, folderId)));
  };
}

function haveSame(a: readonly string[] = [], b: readonly string[] = []): boolean {
  return a.length === b.length && new Set([...a, ...b]).size === new Set(a).size;
}

/** The threads a task names, each with its messages. Ids that name nothing are passed over. */
export function threadsOf(
  { threadIds = [] }: MailTask,
  { store }: Engine,
): (readonly MessageJSON[])[] {
  return threadIds.map(id => {
    const messages = store.messagesOfThread(id);
    // Another program has just moved the whole conversation, and the person still sees it.
    return messages.length > 0 ? messages : store.lostMessagesOfThread(id);
  });
}

export function messagesOf({ messageIds = [] }: MailTask, { store }: Engine): MessageJSON[] {
  return messageIds.map(id => store.message(id)).filter(message => message !== undefined);
}

/** The local half of every change of mail: the database shows what is wished. */
export function showWishes(
  change: MailChange,
  task: MailTask,
  notes: readonly MessageNote[],
  engine: Engine,
): void {
  const { wishes, places } = engine;
  const known = asKnownNow(notes, engine);
  wishes.add(task.id, new Map(known.map(({ id, wish }) => [id, wish])));
  for (const { id } of known) places.show(change, id);
  // Lists have already taken out what the task is about, also where nothing is left to change.
  for (const threadId of task.threadIds ?? []) change.printThread(threadId);
}

/** The end of every change of mail: from now on the server's word counts. */
export function dropWishes(
  change: MailChange,
  task: MailTask,
  notes: readonly MessageNote[],
  engine: Engine,
): void {
  const { wishes, places } = engine;
  wishes.drop(task.id);
  for (const { id } of asKnownNow(notes, engine)) {
    // Gone while the task waited, or moved by a server that does not say where to.
    if (places.of(id).length === 0) places.lose(change, id);
    else places.show(change, id);
  }
}

/**
 * Runs `work` in every folder where messages of the task lie now, or in the chosen ones; they may have been moved or
 * deleted since it was queued. "once": a lost connection is for the caller to deal with.
 */
export async function inTheirFolders(
  notes: readonly MessageNote[],
  engine: Engine,
  work: WorkInFolder,
  how: 'use' | 'once' = 'use',
  choose: ChoosePlaces = (_note, known) => known,
): Promise<void> {
  const { places, sentMail } = engine;
  // What was just sent is not on the server yet, and would come there as if nothing had been asked of it.
  const isOnItsWay = ({ id, hMsgId }: MessageNote) =>
    places.of(id).length === 0 && sentMail.awaitsCopy(hMsgId);
  if (notes.some(isOnItsWay)) await sentMail.bringCopies();
  let left = asKnownNow(notes, engine);
  await findUnplaced(left, engine);
  left = await workWhereKnown(left, engine, work, how, choose);
  for (let looks = 0; looks < MOST_LOOKS && left.length > 0; looks++) {
    await engine.findMoved();
    engine.store.change('now', change => {
      for (const { id } of left) {
        for (const place of places.of(id)) {
          if (!engine.folders.get(place.folderId)) places.take(change, place);
        }
        places.findCopy(change, id);
      }
    });
    left = asKnownNow(left, engine);
    await findUnplaced(left, engine);
    left = await workWhereKnown(left, engine, work, how, choose);
  }
}

/** Known by another number, or not at all since the database was deleted. */
async function findUnplaced(notes: readonly MessageNote[], engine: Engine): Promise<void> {
  const unplaced = notes.filter(({ id }) => engine.places.of(id).length === 0);
  for (const [id, there] of groupByFolder(unplaced)) {
    // Renamed since, as when the provider has moved the mailbox: then it also has other numbers.
    const folder = engine.folders.current(id);
    if (folder) await unlessGone(folder, engine, () => findInFolder(there, folder, engine));
  }
}

type WorkInFolder = (open: OpenFolder, placesThere: readonly Place[]) => Promise<void>;
/** In which of the places that are known of a message the work is to be done. */
export type ChoosePlaces = (note: MessageNote, known: readonly Place[]) => readonly Place[];

/** Returns the messages for which nothing was done, because they are not where they were. */
async function workWhereKnown(
  notes: readonly MessageNote[],
  engine: Engine,
  work: WorkInFolder,
  how: 'use' | 'once',
  choose: ChoosePlaces,
): Promise<readonly MessageNote[]> {
  const { server, folders, places } = engine;
  const ids = new Set(notes.map(({ id }) => id));
  const done = new Set<string>();
  const keyOf = ({ folderId, uid }: Place) => `${folderId} ${uid}`;
  const workIn = async (open: OpenFolder, placesThere: readonly Place[]) => {
    if (!folders.isSame(placesThere[0].folderId, open)) return;
    const current = placesThere.flatMap(({ folderId, uid, messageId }) => {
      const place = places.at(folderId, uid);
      // Since they were looked up, a copy may have turned out to be the message itself. Any other message
      // has got the number of this one.
      const isMeant = place && (place.messageId === messageId || ids.has(place.messageId));
      return isMeant ? [place] : [];
    });
    const reached = new Set(await stillThere(open, current, engine));
    if (reached.size === 0) return;
    const mayHaveMissed = await open.losesMessagesDuring(() => work(open, [...reached]));
    // Without those that the work itself has taken away.
    const isKnown = ({ folderId, uid }: Place) => places.at(folderId, uid) !== undefined;
    const known = mayHaveMissed ? [...reached].filter(isKnown) : [];
    const there = new Set(await stillThere(open, known, engine));
    for (const place of known) if (!there.has(place)) reached.delete(place);
    for (const place of reached) done.add(keyOf(place));
  };
  const known = notes.map(note => ({ note, places: choose(note, places.of(note.id)) }));
  const all = known.flatMap(item => item.places);
  for (const [folderId, placesThere] of groupByFolder(all)) {
    const folder = folders.get(folderId);
    if (!folder) continue;
    await unlessGone(folder, engine, () =>
      server[how]('task', session =>
        session.inFolder(folder.path, open => workIn(open, placesThere)),
      ),
    );
  }
  const isDone = (place: Place) => done.has(keyOf(place));
  return known.filter(item => !item.places.some(isDone)).map(({ note }) => note);
}

/**
 * The notes by the ids that their messages have now. What counted as a copy when the task was queued may have turned
 * out to be the message itself; then what was noted of that holds.
 */
export function asKnownNow(notes: readonly MessageNote[], engine: Engine): readonly MessageNote[] {
  const ids = new Set(notes.map(({ id }) => id));
  return notes.flatMap(note => {
    if (engine.store.message(note.id) || engine.places.of(note.id).length > 0) return [note];
    const twins = twinsOf(note, engine);
    const same = twins.find(({ id }) => engine.places.of(id).length > 0) ?? twins[0];
    if (!same) return [note];
    return ids.has(same.id) ? [] : [{ ...note, id: same.id }];
  });
}

/** Another program may have renamed or deleted the folder. Then its messages have to be found again. */
async function unlessGone(
  { id }: FolderJSON,
  { folders, findMoved }: Engine,
  work: () => Promise<void>,
): Promise<void> {
  try {
    await work();
  } catch (error) {
    if (!(error instanceof ServerRefusal) || error.isPassing) throw error;
    await findMoved();
    if (folders.get(id)) throw error;
  }
}

/** Forgets the places from which the messages are gone, and returns the others. */
async function stillThere(
  open: OpenFolder,
  known: readonly Place[],
  { places, store }: Engine,
): Promise<readonly Place[]> {
  if (known.length === 0) return known;
  let there = new Set<number>();
  const look = async () => {
    const flags = await open.flags(known.map(({ uid }) => uid));
    there = new Set(flags.filter(item => !item.flags.has('\\Deleted')).map(({ uid }) => uid));
  };
  while (await open.losesMessagesDuring(look));
  const gone = known.filter(({ uid }) => !there.has(uid));
  store.change('now', change => {
    for (const place of gone) places.take(change, place);
  });
  return known.filter(({ uid }) => there.has(uid));
}

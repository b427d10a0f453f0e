import type { FolderStatus, ImapSession } from '../connection/imap-session';
import type { MessageFlags, OpenFolder } from '../connection/open-folder';
import type { Engine } from '../engine';
import type { FolderState } from '../folders/folders';
import type { Places } from '../mail/places';
import type { FolderJSON } from '../model-json';
import { firstNewUid } from './first-sight';
import { passedOver } from './passed-over';
import { isCurrent, stateOf, takeInSlowly, type Reading } from './reading';

/**
 * Where the server does not count changes, the marks of so many messages are looked at each time. Of the others
 * it is asked which are marked, and only now and then for each of them: not every server searches well.
 */
const OFTEN_LOOKED_AT = 1000;
const BETWEEN_LOOKS_AT_ALL_MARKS = 6 * 3600;

/** What happened to messages that were known already. */
interface Changes {
  readonly flags: readonly MessageFlags[];
  readonly gone: readonly number[];
  /** Lie in the part of the folder that has been read, and yet have no row. */
  readonly missed: readonly number[];
  readonly reached: Partial<Pick<FolderState, 'highestModseq' | 'flagsCheckedAt'>>;
  /** Where the UIDs had to be compared, for `ComparedCounts`. */
  readonly counts?: string;
}

/**
 * By folder: how many messages the server and the database counted when their UIDs were last compared.
 * The server goes on counting those marked as deleted, so the two can differ for good.
 */
export type ComparedCounts = Map<string, string>;

/** True when the folder may have changed since the last look, going by what its listing says. */
export function mayHaveChanged(
  { folders, places }: Engine,
  { id }: FolderJSON,
  status: FolderStatus | undefined,
): boolean {
  const state = folders.state(id);
  // The reading of the whole mailbox has not come there yet.
  if (!state) return false;
  if (!status?.highestModseq || !state.highestModseq) return true;
  return (
    Number(status.uidValidity) !== state.uidValidity ||
    status.uidNext !== state.uidNext ||
    String(status.highestModseq) !== state.highestModseq ||
    // Some servers count changes of marks, but not removals.
    (state.lowestUid === 1 && status.messages !== places.count(id))
  );
}

/**
 * Brings the messages of a folder that are known already in line with the server. `status`: from a
 * listing made before. Returns whether some have left the folder.
 */
export async function readChanges(
  reading: Reading<ImapSession>,
  compared: ComparedCounts,
  status?: FolderStatus,
): Promise<boolean> {
  const { engine, connection, urgency, folder } = reading;
  return connection.use(urgency, session =>
    session.inFolder(folder.path, async open => {
      const state = stateOf(reading, open);
      const timesTooEarly = engine.folders.timesLookedTooEarly(folder.id);
      const changes = await changesIn(open, state, reading, compared);
      const summaries = await open.listed(changes.missed);
      // Still on the connection: a task that changes the same messages must come after this, or what
      // was read before would be stored over it.
      await store(reading, state, changes);
      await takeInSlowly(reading, {
        state,
        summaries,
        firstNewUid: firstNewUid(engine.state, open),
      });
      const reached = { ...changes.reached, ...countReached(changes, state, status) };
      engine.store.change('soon', change => {
        const current = engine.folders.state(folder.id);
        // Otherwise there is something that this look has come too early for.
        const isSame =
          current?.highestModseq === state.highestModseq &&
          engine.folders.timesLookedTooEarly(folder.id) === timesTooEarly;
        if (isSame && isCurrent(reading, state)) {
          engine.folders.updateState(change, folder.id, reached);
        }
      });
      // Not before what was missed is stored: on a full disk it would be passed over from then on.
      if (changes.counts) compared.set(folder.id, changes.counts);
      return changes.gone.length > 0;
    }),
  );
}

async function changesIn(
  open: OpenFolder,
  state: FolderState,
  { engine, folder }: Reading,
  compared: ComparedCounts,
): Promise<Changes> {
  const since =
    state.highestModseq && open.highestModseq
      ? await open.changesSince(state.highestModseq, () => engine.places.uidsIn(folder.id))
      : undefined;
  const { vanished, flags = [], ...reached } = since ?? {};
  const { places } = engine;
  const unreadable = new Set(passedOver(engine, folder.id));
  const isRead = (uid: number) =>
    uid >= state.lowestUid && uid < state.uidNext && !unreadable.has(uid);
  let counts: string | undefined;
  if (vanished) {
    const isKnown = (uid: number) => places.at(folder.id, uid) !== undefined;
    const isDeleted = ({ flags: marks }: MessageFlags) => marks.has('\\Deleted');
    const deleted = flags.filter(isDeleted).map(({ uid }) => uid);
    const gone = [...new Set([...vanished, ...deleted.filter(isKnown)])];
    const present = flags.filter(item => !isDeleted(item));
    const missed = present.map(({ uid }) => uid).filter(uid => isRead(uid) && !isKnown(uid));
    const count = places.count(folder.id) - gone.length + missed.length;
    counts = `${open.exists} ${count}`;
    // Otherwise an answer of the server may have left out a message, and no change will tell of it.
    const isSame = state.lowestUid > 1 || open.exists === count;
    if (isSame || compared.get(folder.id) === counts) {
      return { flags: present, gone, missed, reached };
    }
  }

  const uids = await open.uids();
  const [present, known] = [new Set(uids), new Set(places.uidsIn(folder.id))];
  const gone = [...known].filter(uid => !present.has(uid));
  const missed = uids.filter(uid => isRead(uid) && !known.has(uid));
  if (since) {
    // A search can find nothing for a while. Taken for a comparison, it would hide most of the folder for good.
    const isWhole =
      counts && uids.length + (await open.uidsMarkedAsDeleted()).length === open.exists;
    const compares = isWhole ? { counts } : {};
    return {
      flags: flags.filter(({ uid }) => present.has(uid)),
      gone,
      missed,
      reached,
      ...compares,
    };
  }
  const now = Math.floor(Date.now() / 1000);
  // Before the counting can be relied on, everything has to be looked at once.
  const isDue =
    open.highestModseq !== '' || Math.abs(now - state.flagsCheckedAt) > BETWEEN_LOOKS_AT_ALL_MARKS;
  const older = uids.slice(0, -OFTEN_LOOKED_AT).filter(uid => known.has(uid));
  const lookedAt = isDue
    ? uids
    : [...(await markedAnew(open, older, places, folder)), ...uids.slice(-OFTEN_LOOKED_AT)];
  return {
    flags: await open.flags(lookedAt),
    gone,
    missed,
    reached: isDue ? { flagsCheckedAt: now, highestModseq: open.highestModseq } : {},
  };
}

/** Those whose marks on the server are others than here, as far as a search can tell. */
async function markedAnew(
  open: OpenFolder,
  uids: readonly number[],
  places: Places,
  { id }: FolderJSON,
): Promise<readonly number[]> {
  const last = uids.at(-1);
  if (last === undefined) return [];
  const there = await open.markedUpTo(last);
  const differs = (['unread', 'starred'] as const).map(mark => {
    const [marked, known] = [new Set(there[mark]), new Set(places.marked(id, mark))];
    return (uid: number) => marked.has(uid) !== known.has(uid);
  });
  return uids.filter(uid => differs.some(isOther => isOther(uid)));
}

async function store(
  reading: Reading,
  state: FolderState,
  { flags, gone }: Changes,
): Promise<void> {
  const { engine, folder } = reading;
  const { places } = engine;
  const placeOf = (uid: number) =>
    isCurrent(reading, state) ? places.at(folder.id, uid) : undefined;
  await engine.store.changeSlowly(gone, (change, uid) => {
    const place = placeOf(uid);
    if (!place) return;
    const { uidValidity } = state;
    const copy = { path: folder.path, uidValidity, uid };
    const draft = folder.role === 'drafts' && change.message(place.messageId);
    if (draft) engine.drafts.noteGone(draft, copy);
    places.take(change, place);
  });
  const marks = flags.map(item => ({
    uid: item.uid,
    unread: !item.flags.has('\\Seen'),
    starred: item.flags.has('\\Flagged'),
  }));
  const changed = marks.filter(({ uid, unread, starred }) => {
    const place = placeOf(uid);
    return place && (place.unread !== unread || place.starred !== starred);
  });
  await engine.store.changeSlowly(changed, (change, item) => {
    const place = placeOf(item.uid);
    if (place) places.mark(change, { ...place, ...item });
  });
}

/** Removals raise the count without being told which one was theirs: the listing has counted them. */
function countReached(
  { reached }: Changes,
  { uidValidity }: FolderState,
  status: FolderStatus | undefined,
): Partial<FolderState> {
  if (!reached.highestModseq || !status?.highestModseq) return {};
  // Numbered anew since the listing, the folder counts from another beginning.
  const isSame = Number(status.uidValidity) === uidValidity;
  const isLater = status.highestModseq > BigInt(reached.highestModseq);
  return isSame && isLater ? { highestModseq: String(status.highestModseq) } : {};
}

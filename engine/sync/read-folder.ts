import type { ImapSession } from '../connection/imap-session';
import type { ReadableFolder } from '../connection/reading-session';
import type { FolderState } from '../folders/folders';
import { brokenMessage, soundOnes } from './broken-message';
import { firstNewUid } from './first-sight';
import { noticeMoves } from './moved-news';
import { passOver } from './passed-over';
import { isCurrent, stateOf, takeInAll, takeInSlowly, type Listing, type Reading } from './reading';

/** New messages fetched together are told together: the client counts them for its notification. */
const MOST_NEWS_AT_ONCE = 200;

/** A part of a folder's messages. */
export interface Portion extends Listing {
  /** Ascending. A message may vanish before its summary is fetched. */
  readonly uids: readonly number[];
  /** Nothing is left beyond them. */
  readonly isLast: boolean;
  /** The UID that the next message to arrive would have got, when the folder was opened. */
  readonly uidNext: number;
  /** Where the counting of changes stood then. */
  readonly highestModseq: string;
}

/** Older messages of a folder that are not listed yet. Their UIDs are asked for only once. */
export class OlderMail {
  private uids: number[] = [];
  private uidValidity: number | undefined;
  private highestModseq: string | undefined;

  /** The newest of them, ascending. */
  async newest(open: ReadableFolder, { lowestUid }: FolderState, count: number): Promise<number[]> {
    if (this.uidValidity !== open.uidValidity) {
      this.uids = (await open.uids()).filter(uid => uid < lowestUid);
      this.uidValidity = open.uidValidity;
      // Its changes are counted anew as well.
      this.highestModseq = undefined;
    }
    return this.uids.slice(-count);
  }

  /** Those that come after the newest `count`. */
  next(count: number): number[] {
    return this.uids.slice(-2 * count, -count);
  }

  /**
   * Since when somebody may have changed the messages that were just listed: the server may have told of them
   * ahead, while the folder was open the last time.
   */
  listedSince(highestModseq: string): string {
    const before = this.highestModseq ?? highestModseq;
    this.highestModseq = highestModseq;
    return before;
  }

  get length(): number {
    return this.uids.length;
  }

  drop(count: number): void {
    this.uids.length -= count;
  }
}

/** Lists the next older messages of a folder. `goesOn`: as many will be asked for next. */
export async function listOlder(
  reading: Reading,
  older: OlderMail,
  count: number,
  goesOn = false,
): Promise<Portion> {
  const portion = await list(reading, async (open, state) => {
    const uids = await older.newest(open, state, count);
    return { uids, next: goesOn ? older.next(count) : [], isLast: uids.length === older.length };
  });
  older.drop(portion.uids.length);
  return { ...portion, highestModseq: older.listedSince(portion.highestModseq) };
}

/** Takes in what `listOlder` has listed, the newest first. */
export async function storeOlder(reading: Reading, portion: Portion): Promise<void> {
  const { engine, folder } = reading;
  const { state, isLast, uids } = portion;
  const summaries = [...portion.summaries].sort((a, b) => b.uid - a.uid);
  await takeInSlowly(reading, { ...portion, summaries });
  const lowestUid = isLast ? 1 : uids[0];
  engine.store.change('soon', change => {
    if (!isCurrent(reading, state)) return;
    engine.folders.updateState(change, folder.id, { lowestUid });
    engine.folders.lookAgainFrom(change, folder.id, portion.highestModseq);
  });
  engine.folders.showProgress(folder.id, {
    uidnext: state.uidNext,
    syncedMinUID: lowestUid,
    busy: !isLast,
  });
}

/**
 * Reads what has arrived in a folder since the last look. Returns whether some of it may only be on its way there
 * from another folder.
 */
export async function readNews(reading: Reading<ImapSession>): Promise<boolean> {
  const { engine, folder } = reading;
  let isLast = false;
  let isElsewhere = false;
  while (!isLast) {
    const listed = await list(reading, async (open, { uidNext }) => {
      const arrived = await open.uidsFrom(uidNext);
      return {
        uids: arrived.slice(0, MOST_NEWS_AT_ONCE),
        isLast: arrived.length <= MOST_NEWS_AT_ONCE,
      };
    });
    isLast = listed.isLast;
    // What arrived and was removed again has used up numbers too.
    const uidNext = Math.max(listed.state.uidNext, (listed.uids.at(-1) ?? listed.uidNext - 1) + 1);
    if (uidNext === listed.state.uidNext) return isElsewhere;
    if (await noticeMoves(reading, listed.summaries)) isElsewhere = true;
    if (listed.summaries.length > 0) await readOwnFirst(reading);
    const waiting = [...listed.summaries];
    takeInAll(
      'now',
      reading,
      listed,
      () => waiting.shift(),
      change => {
        if (isCurrent(reading, listed.state)) {
          engine.folders.updateState(change, folder.id, { uidNext });
        }
      },
    );
    engine.folders.showProgress(folder.id, { uidnext: uidNext });
  }
  return isElsewhere;
}

/**
 * Where folders are labels, new mail lies in several at once. Announced as mail of another one, it would not seem to have
 * come into the inbox: nobody would be notified. A draft that is met among all mail would seem to be another one.
 */
async function readOwnFirst(reading: Reading<ImapSession>): Promise<void> {
  const { folders } = reading.engine;
  if (!folders.areLabels) return;
  const { id, role } = reading.folder;
  const first = [
    folders.withRole('inbox'),
    role === 'all' ? folders.withRole('drafts') : undefined,
  ];
  for (const folder of first) {
    if (folder && folder.id !== id && folders.state(folder.id)) {
      await readNews({ ...reading, folder });
    }
  }
}

interface Choice {
  readonly uids: readonly number[];
  readonly next?: readonly number[];
  readonly isLast: boolean;
}

async function list(
  reading: Reading,
  choose: (open: ReadableFolder, state: FolderState) => Promise<Choice>,
): Promise<Portion> {
  const { engine, connection, urgency, folder } = reading;
  let asked: readonly number[] = [];
  const listNow = () =>
    connection.use(urgency, session =>
      session.inFolder(folder.path, async open => {
        const state = stateOf(reading, open);
        asked = [];
        const { uids, next = [], isLast } = await choose(open, state);
        asked = soundOnes(reading, uids);
        const summaries = await open.listed(asked, soundOnes(reading, next));
        const { uidNext, highestModseq } = open;
        return {
          state,
          uids,
          summaries,
          isLast,
          firstNewUid: firstNewUid(engine.state, open),
          uidNext,
          highestModseq,
        };
      }),
    );
  for (;;) {
    try {
      return await listNow();
    } catch (error) {
      // One message must not keep its whole folder from being read.
      const broken = await brokenMessage(reading, asked);
      if (broken === undefined) throw error;
      passOver(engine, folder, broken, error);
    }
  }
}

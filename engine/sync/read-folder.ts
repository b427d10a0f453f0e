import type { MessageSummary, OpenFolder } from '../connection/open-folder';
import type { ServerConnection, Urgency } from '../connection/server-connection';
import { inSmallSteps } from '../database/small-steps';
import type { Engine } from '../engine';
import type { FolderState } from '../folders/folders';
import type { MailChange } from '../mail/mail-change';
import type { FolderJSON } from '../model-json';
import { firstNewUid } from './first-sight';
import { takeIn } from './take-in';

/** New messages fetched together are told together: the client counts them for its notification. */
const MOST_NEWS_AT_ONCE = 200;

export interface Reading {
  readonly engine: Engine;
  readonly connection: ServerConnection;
  readonly urgency: Urgency;
  readonly folder: FolderJSON;
}

/** Messages as the server listed them, not in the database yet. */
interface Listed {
  readonly state: FolderState;
  /** Ascending. A message may vanish before its summary is fetched. */
  readonly uids: readonly number[];
  readonly summaries: readonly MessageSummary[];
  /** Nothing is left beyond them. */
  readonly isLast: boolean;
  readonly firstNewUid: number;
  /** The UID that the next message to arrive would have got, when the folder was opened. */
  readonly uidNext: number;
}

/** Reads the next older messages of a folder, the newest of them first. */
export async function readOlder(reading: Reading, count: number): Promise<void> {
  const { engine, folder } = reading;
  const listed = await list(reading, async (open, { lowestUid }) => {
    const older = (await open.uids()).filter(uid => uid < lowestUid);
    return { uids: older.slice(-count), isLast: older.length <= count };
  });
  const { state, isLast } = listed;
  const newestFirst = [...listed.summaries].sort((a, b) => b.uid - a.uid);
  await inSmallSteps(newestFirst, next => {
    engine.store.change('soon', change => takeInAll(change, reading, listed, next));
  });
  const lowestUid = isLast ? 1 : listed.uids[0];
  engine.store.change('soon', change => {
    if (isCurrent(reading, state)) engine.folders.updateState(change, folder.id, { lowestUid });
  });
  engine.folders.showProgress(folder.id, {
    uidnext: state.uidNext,
    syncedMinUID: lowestUid,
    busy: !isLast,
  });
}

/** Reads what has arrived in a folder since the last look. */
export async function readNews(reading: Reading): Promise<void> {
  const { engine, folder } = reading;
  let isLast = false;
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
    if (uidNext === listed.state.uidNext) return;
    const waiting = [...listed.summaries];
    engine.store.change('now', change => {
      takeInAll(change, reading, listed, () => waiting.shift());
      if (isCurrent(reading, listed.state)) {
        engine.folders.updateState(change, folder.id, { uidNext });
      }
    });
    engine.folders.showProgress(folder.id, { uidnext: uidNext });
  }
}

function list(
  { engine, connection, urgency, folder }: Reading,
  choose: (
    open: OpenFolder,
    state: FolderState,
  ) => Promise<{ readonly uids: readonly number[]; readonly isLast: boolean }>,
): Promise<Listed> {
  return connection.use(urgency, session =>
    session.inFolder(folder.path, async open => {
      const state = stateOf(engine, folder, open);
      const { uids, isLast } = await choose(open, state);
      const summaries: MessageSummary[] = [];
      for await (const summary of open.summaries(uids)) summaries.push(summary);
      const { uidNext } = open;
      return {
        state,
        uids,
        summaries,
        isLast,
        firstNewUid: firstNewUid(engine.state, open),
        uidNext,
      };
    }),
  );
}

/** Where the reading of a folder stands. Its old numbers mean nothing once the server has new ones. */
function stateOf(engine: Engine, folder: FolderJSON, open: OpenFolder): FolderState {
  const known = engine.folders.state(folder.id);
  if (known?.uidValidity === open.uidValidity) return known;
  if (known) engine.log.write(`The server has numbered the messages of ${folder.path} anew`);
  const { uidValidity, uidNext, highestModseq } = open;
  const state = { uidValidity, uidNext, lowestUid: uidNext, highestModseq, flagsCheckedAt: 0 };
  engine.store.change('soon', change => engine.folders.beginState(change, folder.id, state));
  return state;
}

function takeInAll(
  change: MailChange,
  reading: Reading,
  { state, firstNewUid: firstNew }: Listed,
  next: () => MessageSummary | undefined,
): void {
  const { engine, folder } = reading;
  const read = { folder: engine.folders.reference(folder.id), firstNewUid: firstNew };
  for (let summary = next(); summary; summary = next()) {
    if (isCurrent(reading, state)) takeIn(change, engine, read, summary);
  }
}

/** The other connection may have found meanwhile that the folder has been numbered anew. */
function isCurrent({ engine, folder }: Reading, { uidValidity }: FolderState): boolean {
  return engine.folders.state(folder.id)?.uidValidity === uidValidity;
}

import type { ListedMessage } from '../connection/open-folder';
import type { ReadableFolder, ReadingSession } from '../connection/reading-session';
import type { ServerConnection, Urgency } from '../connection/server-connection';
import { inSmallSteps } from '../database/small-steps';
import type { Engine } from '../engine';
import type { FolderState } from '../folders/folders';
import type { MailChange } from '../mail/mail-change';
import type { FolderJSON } from '../model-json';
import { passOver } from './passed-over';
import { takeIn, type ReadFolder } from './take-in';

/** A folder that is being read, and on which connection. */
export interface Reading<Session extends ReadingSession = ReadingSession> {
  readonly engine: Engine;
  readonly connection: ServerConnection<Session>;
  readonly urgency: Urgency;
  readonly folder: FolderJSON;
}

/** Where the reading of a folder stands. Its old numbers mean nothing once the server has new ones. */
export function stateOf({ engine, folder }: Reading, open: ReadableFolder): FolderState {
  const known = engine.folders.state(folder.id);
  if (known?.uidValidity === open.uidValidity) return known;
  if (known) engine.log.write(`The server has numbered the messages of ${folder.path} anew`);
  const { uidValidity, uidNext, highestModseq } = open;
  const flagsCheckedAt = Math.floor(Date.now() / 1000);
  const state = { uidValidity, uidNext, lowestUid: uidNext, highestModseq, flagsCheckedAt };
  engine.store.change('soon', change => engine.folders.beginState(change, folder.id, state));
  return state;
}

/** The other connection may have found meanwhile that the folder has been numbered anew. */
export function isCurrent(
  { engine, folder }: Pick<Reading, 'engine' | 'folder'>,
  state: Pick<FolderState, 'uidValidity'>,
): boolean {
  return engine.folders.isSame(folder.id, state);
}

/** Messages as the server has listed them, not in the database yet. */
export interface Listing {
  readonly state: FolderState;
  readonly summaries: readonly ListedMessage[];
  readonly firstNewUid: number;
}

/** Takes in what was listed, bit by bit and in its order. */
export async function takeInSlowly(reading: Reading, listing: Listing): Promise<void> {
  await inSmallSteps(listing.summaries, next => takeInAll('soon', reading, listing, next));
}

/** Takes in everything that `next` gives, in one go. */
export function takeInAll(
  tell: 'now' | 'soon',
  reading: Reading,
  { state, firstNewUid }: Omit<Listing, 'summaries'>,
  next: () => ListedMessage | undefined,
  andThen: (change: MailChange) => void = () => undefined,
): void {
  const { engine, folder } = reading;
  const taken: ListedMessage[] = [];
  const read: ReadFolder = { folder: engine.folders.reference(folder.id), firstNewUid };
  const takeAll = (change: MailChange) => {
    const isWanted = isCurrent(reading, state);
    for (let summary = next(); summary; summary = next()) {
      taken.push(summary);
      if (isWanted) takeIn(change, engine, read, summary);
    }
    andThen(change);
  };
  try {
    engine.store.change(tell, takeAll, tell === 'now');
  } catch (error) {
    if (isOfDatabase(error)) throw error;
    // One message that cannot be read must not keep its folder from being read.
    for (let summary = next(); summary; summary = next()) taken.push(summary);
    for (const summary of taken) {
      try {
        engine.store.change(tell, change => takeIn(change, engine, read, summary));
      } catch (cause) {
        if (isOfDatabase(cause)) throw cause;
        passOver(engine, folder, summary.uid, cause);
      }
    }
    engine.store.change(tell, andThen);
  }
}

function isOfDatabase(error: unknown): boolean {
  return String((error as { code?: unknown }).code).startsWith('SQLITE_');
}

/** Fills an account's part of the replica with its mail as it is on the hosted service now. */
import type { Statement } from '../../flux/models/database-rows';
import type { Delta } from '../../flux/models/engine-protocol';
import type { BrowserDatabase } from '../browser-database';
import { askService, mailPath } from '../hosted-service/ask-service';
import { linesOf, parseLine, SilenceWatch } from './line-reader';
import { isDelta } from './mail-stream';
import { outdateStatement, rebuildSearchIndex } from './replica-search';
import { noteStatement, readNote, removalOf, removeNote } from './replica-notes';
import { applyDrovanDeltas } from './replica-writer';
import { beginSweep, deliveryStatements, endStatement } from './snapshot-sweep';
import { storeWhenPossible } from './storage-room';
import { storePiecewise } from './store-piecewise';
import { writeInTurn } from './write-queue';

/** Stored at once. No more is read before that: the mailbox would wait in memory. */
const APPLY_BATCH_MODELS = 2000;
const MAX_READAHEAD_BYTES = 8 * 2 ** 20;
const MOST_REQUESTS = 20;

/** From where an unfinished snapshot goes on. */
const markerKey = (accountId: string) => `snapshot.after.${accountId}`;
/** The account's search rows need a rebuild. */
const searchKey = (accountId: string) => `search.dirty.${accountId}`;

export interface SnapshotOptions {
  readonly maxRequests?: number;
  /** The first conversations are there. */
  readonly onReady?: () => void;
}

/** How one answer has ended. */
interface Outcome {
  /** The position in the stream of changes, once the snapshot is complete. */
  readonly cursor?: string;
  /** Where the next answer goes on. */
  readonly marker?: string;
  readonly isEmpty: boolean;
}

/** Where one goes on that an earlier page has left in the middle; null when there is none. */
export function unfinishedBootstrap(
  webDb: BrowserDatabase,
  accountId: string,
): Promise<string | null> {
  return readNote(webDb, markerKey(accountId));
}

/**
 * Reads the snapshot, in as many answers as the service makes of it. Resolves with the cursor from which
 * the stream of changes goes on. Null when it did not come to its end: what came is stored, and the next
 * attempt goes on there.
 *
 * @param after where an earlier attempt has ended
 */
export async function bootstrapFromSnapshot(
  webDb: BrowserDatabase,
  accountId: string,
  after: string | null,
  { maxRequests = MOST_REQUESTS, onReady }: SnapshotOptions = {},
): Promise<string | null> {
  let isResumed = after !== null;
  try {
    // Comes before everything that the snapshot brings, without holding up the request for it.
    if (!isResumed) beginSweep(webDb, accountId).catch(() => {});
    for (let request = 0; request < maxRequests; request++) {
      const answer = await readAnswer(webDb, accountId, after, onReady);
      const { cursor, marker, isEmpty } = answer;
      if (isEmpty) {
        console.warn(`[snapshot] ${accountId} returned no objects — treating as a broken producer`);
        return null;
      }
      if (cursor !== undefined) {
        if (!isResumed || (await isReached(accountId, cursor))) return cursor;
        // The service no longer knew the marker, and this was all that it could say.
        await removeNote(webDb, markerKey(accountId));
        await beginSweep(webDb, accountId);
        isResumed = false;
        after = null;
      } else if (marker === undefined) return null;
      else after = marker;
    }
  } catch (error) {
    const { message } = error as Error;
    console.warn('[snapshot] bootstrap request failed, keeping the resume marker:', message);
  }
  return null;
}

/** From now on the account goes on from the cursor, also when the page goes in the middle of this. */
export async function finishBootstrap(
  webDb: BrowserDatabase,
  accountId: string,
  cursor: string,
): Promise<void> {
  const statements = [
    outdateStatement(accountId),
    noteStatement(searchKey(accountId), '1'),
    noteStatement(`cursor.${accountId}`, cursor),
    removalOf(markerKey(accountId)),
    endStatement(accountId),
  ];
  await storeWhenPossible(accountId, () => writeInTurn(webDb, () => webDb.batch(statements)));
}

/** Snapshots leave the search to the end, which may be in a later page. */
export async function rebuildSearchIndexIfDirty(
  webDb: BrowserDatabase,
  accountId: string,
): Promise<void> {
  if ((await readNote(webDb, searchKey(accountId))) === null) return;
  await rebuildSearchIndex(webDb, accountId);
  await removeNote(webDb, searchKey(accountId));
}

/** The newest cursor of the account; null when the service does not tell. */
export async function fetchHeadCursor(accountId: string): Promise<string | null> {
  try {
    const response = await askService(mailPath(accountId, 'head'));
    const { cursor } = response.ok ? await response.json() : {};
    return cursor === undefined ? null : String(cursor);
  } catch {
    return null;
  }
}

async function isReached(accountId: string, cursor: string): Promise<boolean> {
  const head = await fetchHeadCursor(accountId);
  if (head === null) throw new Error('the mail service does not tell how far it is');
  return Number(cursor) <= Number(head);
}

async function readAnswer(
  webDb: BrowserDatabase,
  accountId: string,
  after: string | null,
  onReady: (() => void) | undefined,
): Promise<Outcome> {
  const silence = new SilenceWatch();
  const query = after === null ? '' : `?after=${encodeURIComponent(after)}`;
  const path = mailPath(accountId, `snapshot${query}`);
  const headers = { Accept: 'text/event-stream' };
  const response = await askService(path, { headers, signal: silence.signal });
  if (!response.ok || !response.body) throw new Error(`${response.status} from ${path}`);

  let batch = new Batch();
  let cursor: string | undefined;
  let marker: string | undefined;
  let isEmpty = true;
  let hasThreads = false;
  const storeBatch = async () => {
    const { lines, marker: reached } = batch;
    if (lines.length === 0 && reached === undefined) return;
    batch = new Batch();
    const alongside = deliveryStatements(accountId, lines);
    if (reached !== undefined) alongside.push(noteStatement(markerKey(accountId), reached));
    const store = (some: readonly Delta[], also: readonly Statement[] = []) =>
      storeWhenPossible(accountId, () =>
        applyDrovanDeltas(webDb, some, { deferSearchIndex: true, alongside: also }),
      );
    try {
      await store(lines, alongside);
    } catch {
      await storePiecewise(lines, store);
      await store([], alongside);
    }
    if (hasThreads || !lines.some(({ modelClass }) => modelClass === 'Thread')) return;
    hasThreads = true;
    onReady?.();
  };

  try {
    for await (const texts of linesOf(response, silence)) {
      for (const text of texts) {
        const line = parseLine(text);
        if (line?.['type'] === 'snapshot-end') cursor = String(line['cursor'] ?? 0);
        else if (line?.['type'] === 'snapshot-progress')
          marker = batch.marker = String(line['after']);
        else if (isDelta(line)) {
          isEmpty = false;
          batch.add(line, text.length);
          // The person waits for the first conversations, and for nothing else.
          const isFirstSight = !hasThreads && line.modelClass === 'Thread';
          if (isFirstSight || batch.isFull()) await storeBatch();
        }
      }
    }
  } finally {
    // Also what came before the connection was lost.
    await storeBatch();
  }
  return {
    isEmpty,
    ...(cursor !== undefined && { cursor }),
    ...(marker !== undefined && { marker }),
  };
}

class Batch {
  readonly lines: Delta[] = [];
  /** Everything before it is in this batch, or stored already. */
  marker: string | undefined;
  private models = 0;
  private size = 0;

  add(line: Delta, size: number): void {
    this.lines.push(line);
    this.models += line.modelJSONs.length;
    this.size += size;
  }

  isFull(): boolean {
    return this.models >= APPLY_BATCH_MODELS || this.size >= MAX_READAHEAD_BYTES;
  }
}

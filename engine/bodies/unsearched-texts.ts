import type { Engine } from '../engine';
import { groupByFolder, type Place } from '../mail/places';
import type { MessageJSON } from '../model-json';
import { readAhead } from '../read-ahead';
import { fetchMessages, type FetchedMessages, type ReadText } from './read-texts';
import type { TextReader } from './text-reader';
import type { UnsearchedMessage } from './unsearched-messages';

const MESSAGES_PER_PIECE = 150;
/** Looked up in one go; somebody may be waiting. */
const LOOKED_UP_AT_ONCE = 100;

/** The text of older mail is only stored when no files go with it. */
const KEPT_WITH_FILES = 90 * 86_400;
const LARGEST_FILE = 10_000_000;

/** What has come of a conversation. */
export interface ThreadTexts {
  readonly threadId: string;
  readonly texts: readonly ReadText[];
  /** Messages that have no text to be read, or have just gone. */
  readonly missing: readonly string[];
  /** Nothing more comes of it. */
  readonly isLast: boolean;
}

/**
 * Fetches texts that the search does not know, portion by portion. They come by folder, and those of a
 * conversation soon after each other, because it is found by all of them at once. `inHand`: the
 * conversations that are on their way; whoever has stored one takes it out.
 */
export async function* unsearchedTexts(
  engine: Engine,
  reader: TextReader,
  portions: Iterable<readonly UnsearchedMessage[]>,
  inHand: Set<string>,
): AsyncGenerator<readonly ThreadTexts[]> {
  for (const waiting of portions) {
    const threads = new Map<string, readonly Place[]>();
    for (const [index, { messageId }] of waiting.entries()) {
      const threadId = threadOf(engine, messageId);
      if (threadId !== undefined && !inHand.has(threadId)) {
        inHand.add(threadId);
        threads.set(threadId, placesToRead(engine, threadId));
      }
      if (index % LOOKED_UP_AT_ONCE === 0) await new Promise(resolve => setImmediate(resolve));
    }
    yield* textsOf(engine, reader, threads);
  }
}

function threadOf({ store }: Engine, messageId: string): string | undefined {
  const row = store.database.get<{ threadId: string }>(
    'SELECT threadId FROM Message WHERE id = ?',
    messageId,
  );
  return row?.threadId;
}

/** Where the texts of a conversation lie that are not stored here. */
function placesToRead({ places, store }: Engine, threadId: string): Place[] {
  const unread = store.database.all<{ id: string }>(
    `SELECT id FROM Message WHERE threadId = ?
      AND NOT EXISTS (SELECT 1 FROM MessageBody WHERE MessageBody.id = Message.id)`,
    threadId,
  );
  return unread.flatMap(({ id }) => places.of(id).slice(0, 1));
}

async function* textsOf(
  engine: Engine,
  reader: TextReader,
  threads: ReadonlyMap<string, readonly Place[]>,
): AsyncGenerator<readonly ThreadTexts[]> {
  const threadIds = new Map<string, string>();
  const left = new Map<string, number>();
  for (const [threadId, places] of threads) {
    left.set(threadId, places.length);
    for (const { messageId } of places) threadIds.set(messageId, threadId);
  }
  const known = [...left].filter(([, count]) => count === 0);
  yield known.map(([threadId]) => ({ threadId, texts: [], missing: [], isLast: true }));
  const pieces = fetchPieces(engine, [...threads.values()].flat());
  for await (const { places, ...fetched } of readAhead(pieces, 2)) {
    const texts = await readPiece(engine, reader, fetched);
    const come = new Map<string, { texts: ReadText[]; missing: string[] }>();
    for (const { messageId } of places) {
      const threadId = threadIds.get(messageId)!;
      const thread = come.get(threadId) ?? { texts: [], missing: [] };
      come.set(threadId, thread);
      left.set(threadId, left.get(threadId)! - 1);
      const text = texts.get(messageId);
      if (text) thread.texts.push(text);
      else thread.missing.push(messageId);
    }
    yield [...come].map(([threadId, thread]) => ({
      threadId,
      ...thread,
      isLast: left.get(threadId) === 0,
    }));
  }
}

interface FetchedPiece extends FetchedMessages {
  readonly places: readonly Place[];
}

async function* fetchPieces(engine: Engine, all: readonly Place[]): AsyncGenerator<FetchedPiece> {
  const { crawler, folders } = engine;
  for (const [folderId, there] of groupByFolder(all)) {
    const folder = folders.get(folderId);
    for (let start = 0; start < there.length; start += MESSAGES_PER_PIECE) {
      const places = there.slice(start, start + MESSAGES_PER_PIECE);
      const fetched = folder
        ? await crawler.use('background', session =>
            session.inFolder(folder.path, open => fetchMessages(open, places, engine)),
          )
        : { whole: [], texts: [] };
      yield { places, ...fetched };
    }
  }
}

/** By the ids of their messages. */
async function readPiece(
  { store }: Engine,
  reader: TextReader,
  { whole, texts }: FetchedMessages,
): Promise<ReadonlyMap<string, ReadText>> {
  const messages = whole.map(fetched => {
    const message = store.message(fetched.place.messageId);
    return { ...fetched, savesFiles: message !== undefined && isKept(message) };
  });
  const all = [...texts, ...(await reader.read(messages))];
  return new Map(all.map(text => [text.place.messageId, text]));
}

/** Whether the text is to be here when somebody opens the message. A stored text promises its files. */
export function isKept({ date, files, folder }: MessageJSON): boolean {
  if (folder.role === 'spam' || folder.role === 'trash') return false;
  const isRecent = date > Date.now() / 1000 - KEPT_WITH_FILES;
  return files.length === 0 || (isRecent && files.every(({ size }) => size <= LARGEST_FILE));
}

import { readerOf } from '../connection/bulk-reader';
import type { Engine } from '../engine';
import { groupByFolder, type Place } from '../mail/places';
import type { MessageJSON } from '../model-json';
import { readAhead } from '../read-ahead';
import { fetchMessages, type FetchedMessages, type ReadText } from './read-texts';
import type { TextReader } from './text-reader';
import type { UnsearchedMessage } from './unsearched-messages';

const MESSAGES_PER_PIECE = 300;
const NUMBERED_ANEW = 'The server has numbered the messages of the folder anew';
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

/** A conversation that is on its way. */
interface ExpectedThread {
  readonly threadId: string;
  /** How many of its messages are still to come. */
  left: number;
}

/** Where the text of a message is to be fetched. */
interface WantedText extends Pick<Place, 'folderId'> {
  readonly place: Place;
  readonly thread: ExpectedThread;
}

interface FetchedPiece extends FetchedMessages {
  readonly wanted: readonly WantedText[];
  /** Conversations whose texts are all stored here already. */
  readonly known: readonly string[];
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
  const pieces = fetchPieces(engine, portions, inHand);
  for await (const { wanted, known, ...fetched } of readAhead(pieces, 2)) {
    const texts = await readPiece(engine, reader, fetched);
    const come = new Map<ExpectedThread, { texts: ReadText[]; missing: string[] }>();
    for (const { place, thread } of wanted) {
      thread.left -= 1;
      const messages = come.get(thread) ?? { texts: [], missing: [] };
      come.set(thread, messages);
      const text = texts.get(place.messageId);
      if (text) messages.texts.push(text);
      else messages.missing.push(place.messageId);
    }
    yield [
      ...known.map(threadId => ({ threadId, texts: [], missing: [], isLast: true })),
      ...[...come].map(([{ threadId, left }, messages]) => ({
        threadId,
        ...messages,
        isLast: left === 0,
      })),
    ];
  }
}

async function* fetchPieces(
  engine: Engine,
  portions: Iterable<readonly UnsearchedMessage[]>,
  inHand: Set<string>,
): AsyncGenerator<FetchedPiece> {
  for (const waiting of portions) {
    const threadIds = new Set(waiting.map(({ threadId }) => threadId));
    const known: string[] = [];
    const wanted: WantedText[] = [];
    let lookedUp = 0;
    for (const threadId of threadIds) {
      if (inHand.has(threadId)) continue;
      inHand.add(threadId);
      const places = engine.places.withoutText(threadId);
      const thread = { threadId, left: places.length };
      if (places.length === 0) known.push(threadId);
      for (const place of places) wanted.push({ folderId: place.folderId, place, thread });
      if (++lookedUp % LOOKED_UP_AT_ONCE === 0) await new Promise(setImmediate);
    }
    if (known.length > 0) yield { wanted: [], known, whole: [], texts: [] };
    yield* fetchFrom(engine, wanted);
  }
}

async function* fetchFrom(
  engine: Engine,
  all: readonly WantedText[],
): AsyncGenerator<FetchedPiece> {
  for (const [folderId, there] of groupByFolder(all)) {
    const folder = engine.folders.get(folderId);
    for (let start = 0; start < there.length; start += MESSAGES_PER_PIECE) {
      const wanted = there.slice(start, start + MESSAGES_PER_PIECE);
      const places = wanted.map(({ place }) => place);
      const fetched = folder
        ? await readerOf(engine, all.length).use('background', session =>
            session.inFolder(folder.path, open => {
              // Without an error the search would take them for messages that say nothing.
              if (!engine.folders.isSame(folderId, open)) throw new Error(NUMBERED_ANEW);
              return fetchMessages(open, places, engine);
            }),
          )
        : { whole: [], texts: [] };
      yield { wanted, known: [], ...fetched };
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

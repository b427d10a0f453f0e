import { readerOf } from '../connection/bulk-reader';
import type { Engine } from '../engine';
import { isShownApart } from '../folders/shown-apart';
import { groupByFolder, keyOf, type Place, type PlaceInThread } from '../mail/places';
import type { MessageJSON } from '../model-json';
import { readAhead } from '../read-ahead';
import { fetchTexts, type FetchedMessages } from './fetch-texts';
import type { ReadText } from './read-texts';
import type { TextReader } from './text-reader';
import type { UnsearchedMessage } from './unsearched-messages';

/** Conversations looked up in one go; somebody may be waiting. */
const LOOKED_UP_AT_ONCE = 1000;

/** The text of older mail is only stored when no files go with it. */
const KEPT_WITH_FILES = 90 * 86_400;
const LARGEST_FILE = 10_000_000;

/** What has come of a conversation. */
export interface ThreadTexts {
  readonly threadId: string;
  readonly texts: readonly ReadText[];
  /** Messages that have no text to be read. */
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
  readonly place: PlaceInThread;
  readonly thread: ExpectedThread;
}

interface FetchedPiece extends Omit<FetchedMessages, 'places'> {
  readonly wanted: readonly WantedText[];
  /** They are not where they were: moved, deleted or numbered anew since. */
  readonly areGone?: boolean;
  /** Conversations whose texts are all stored here already. */
  readonly known: readonly string[];
}

interface ReadPiece extends Pick<FetchedPiece, 'wanted' | 'areGone' | 'known'> {
  /** By the ids of their messages. */
  readonly reading: Promise<ReadonlyMap<string, ReadText>>;
}

export interface WantedTexts {
  readonly reader: TextReader;
  readonly portions: Iterable<readonly UnsearchedMessage[]>;
  /** The conversations that are on their way. Whoever has stored one takes it out. */
  readonly inHand: Set<string>;
  /** Keys of places whose messages are to be left alone. Those join them that the server cannot send. */
  readonly passedOver: Set<string>;
}

/**
 * Fetches texts that the search does not know, portion by portion. They come by folder, and those of a
 * conversation soon after each other, because it is found by all of them at once.
 */
export async function* unsearchedTexts(
  engine: Engine,
  all: WantedTexts,
): AsyncGenerator<readonly ThreadTexts[]> {
  for await (const { wanted, areGone, known, reading } of readAhead(readPieces(engine, all), 1)) {
    const texts = await reading;
    const come = new Map<ExpectedThread, { texts: ReadText[]; missing: string[] }>();
    for (const { place, thread } of wanted) {
      thread.left -= 1;
      const messages = come.get(thread) ?? { texts: [], missing: [] };
      come.set(thread, messages);
      const text = texts.get(place.messageId);
      if (text) messages.texts.push(text);
      // What was moved is read next time, where it lies by then.
      else if (!areGone) messages.missing.push(place.messageId);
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

/** Goes on with the next piece while the reader still has this one. */
async function* readPieces(engine: Engine, all: WantedTexts): AsyncGenerator<ReadPiece> {
  for await (const piece of readAhead(fetchPieces(engine, all), 2)) {
    const reading = readPiece(engine, all.reader, piece);
    reading.catch(() => undefined);
    const { wanted, areGone, known } = piece;
    yield { wanted, areGone, known, reading };
  }
}

async function* fetchPieces(engine: Engine, all: WantedTexts): AsyncGenerator<FetchedPiece> {
  // The next portion is looked up while the texts of this one come.
  for await (const { known, wanted } of readAhead(lookUp(engine, all), 1)) {
    if (known.length > 0) yield { wanted: [], known, whole: [], texts: [] };
    yield* fetchFrom(engine, wanted, all.passedOver);
  }
}

async function* lookUp(
  engine: Engine,
  { portions, inHand, passedOver }: WantedTexts,
): AsyncGenerator<Pick<FetchedPiece, 'known' | 'wanted'>> {
  for (const waiting of portions) {
    const threadIds = new Set(waiting.map(({ threadId }) => threadId));
    const missing = [...threadIds].filter(threadId => !inHand.has(threadId));
    const known: string[] = [];
    const wanted: WantedText[] = [];
    for (let start = 0; start < missing.length; start += LOOKED_UP_AT_ONCE) {
      const ids = missing.slice(start, start + LOOKED_UP_AT_ONCE);
      const threads = new Map(ids.map(threadId => [threadId, { threadId, left: 0 }]));
      for (const place of engine.places.withoutText(ids)) {
        if (passedOver.has(keyOf(place))) continue;
        const thread = threads.get(place.threadId)!;
        thread.left += 1;
        wanted.push({ folderId: place.folderId, place, thread });
      }
      for (const { threadId, left } of threads.values()) {
        inHand.add(threadId);
        if (left === 0) known.push(threadId);
      }
      await new Promise(setImmediate);
    }
    yield { known, wanted };
  }
}

async function* fetchFrom(
  engine: Engine,
  all: readonly WantedText[],
  passedOver: Set<string>,
): AsyncGenerator<FetchedPiece> {
  const onBroken = (place: Place, error: unknown) => {
    engine.log.write('The text of a message cannot be fetched', error);
    passedOver.add(keyOf(place));
  };
  for (const [folderId, there] of groupByFolder(all)) {
    const folder = engine.folders.get(folderId);
    const left = new Map<Place, WantedText>(there.map(item => [item.place, item]));
    const connection = () => readerOf(engine, all.length);
    const source = folder && { engine, connection, folder, onBroken };
    for await (const { places, ...fetched } of source ? fetchTexts(source, [...left.keys()]) : []) {
      yield { wanted: places.map(place => left.get(place)!), known: [], ...fetched };
      for (const place of places) left.delete(place);
    }
    if (left.size > 0) {
      yield { wanted: [...left.values()], areGone: true, known: [], whole: [], texts: [] };
    }
  }
}

/** By the ids of their messages. */
async function readPiece(
  { folders }: Engine,
  reader: TextReader,
  { wanted, whole, texts }: FetchedPiece,
): Promise<ReadonlyMap<string, ReadText>> {
  const dates = new Map(wanted.map(({ place }) => [place.messageId, place.date]));
  const messages = whole.map(fetched => {
    const { folderId, messageId } = fetched.place;
    const folder = folders.get(folderId);
    // None of them is large, in a message that comes whole.
    const savesFiles = !!folder && !isShownApart(folder) && isRecent(dates.get(messageId)!);
    return { ...fetched, savesFiles };
  });
  const all = [...texts, ...(await reader.read(messages))];
  return new Map(all.map(text => [text.place.messageId, text]));
}

/** Whether the text is to be here when somebody opens the message. A stored text promises its files. */
export function isKept({ date, files, folder }: MessageJSON): boolean {
  if (isShownApart(folder)) return false;
  return files.length === 0 || (isRecent(date) && files.every(({ size }) => size <= LARGEST_FILE));
}

function isRecent(date: number): boolean {
  return date > Date.now() / 1000 - KEPT_WITH_FILES;
}

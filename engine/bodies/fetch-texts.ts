import type { ReadableFolder, ReadingSession } from '../connection/reading-session';
import type { ServerConnection } from '../connection/server-connection';
import { isForTooMuch, ServerRefusal } from '../connection/server-refusal';
import type { Engine } from '../engine';
import type { Place } from '../mail/places';
import { filesOf, readBody } from '../message';
import type { FolderJSON } from '../model-json';
import { fetchParts, planParts, type WantedParts } from './read-parts';
import { fetchSmall, type ReadText, type WholeMessage } from './read-texts';

const MESSAGES_PER_PIECE = 300;
/** What large ones say takes several questions. Each waits for so many others at most, or for the last piece. */
const LARGE_PER_PIECE = 100;
/** As they were sent. Several times as much is in memory, on its way to the database. */
const MOST_BYTES_AT_ONCE = 8_000_000;

export interface TextSource {
  readonly engine: Engine;
  /** Asked each time: a faster one may have come up meanwhile. */
  readonly connection: () => ServerConnection<ReadingSession>;
  readonly folder: FolderJSON;
  /** The server cannot send this message, or hangs up over it. */
  readonly onBroken: (place: Place, error: unknown) => void;
}

export interface FetchedMessages {
  /** Those that are named by neither of the others have no text to be read. */
  readonly places: readonly Place[];
  readonly whole: readonly WholeMessage[];
  readonly texts: readonly ReadText[];
}

/**
 * Fetches messages of one folder for the search: small ones whole, and what the others say. Those that are
 * not where they were looked for do not come at all.
 */
export async function* fetchTexts(
  source: TextSource,
  places: readonly Place[],
): AsyncGenerator<FetchedMessages> {
  let large: Place[] = [];
  for (let start = 0; start < places.length; start += MESSAGES_PER_PIECE) {
    const end = start + MESSAGES_PER_PIECE;
    const next = places.slice(end, end + MESSAGES_PER_PIECE);
    const fetchNow = (open: ReadableFolder, some: readonly Place[]) => fetchSmall(open, some, next);
    for await (const small of inPieces(source, places.slice(start, end), fetchNow)) {
      large.push(...small.large);
      for (const whole of portionsOf(small.whole, message => message.source.length)) {
        yield { places: whole.map(({ place }) => place), whole, texts: [] };
      }
    }
    const isLast = end >= places.length;
    if (large.length < (isLast ? 1 : LARGE_PER_PIECE)) continue;
    yield* fetchLarge(source, large);
    large = [];
  }
}

async function* fetchLarge(
  source: TextSource,
  large: readonly Place[],
): AsyncGenerator<FetchedMessages> {
  const { engine } = source;
  const planned = new Map<Place, WantedParts>();
  const plan = async (open: ReadableFolder, some: readonly Place[]) => {
    for (const one of await planParts(open, some, engine, () => false)) planned.set(one.place, one);
    const left = some.filter(place => !planned.has(place));
    // The server cannot tell how they are built, or they have just gone.
    return left.length > 0 ? (await fetchSmall(open, left)).large : left;
  };
  for await (const unreadable of inPieces(source, large, plan)) {
    yield { places: unreadable, whole: [], texts: [] };
  }
  const fetch = async (open: ReadableFolder, some: readonly Place[]) => {
    const texts: ReadText[] = [];
    const parts = fetchParts(
      open,
      some.map(place => planned.get(place)!),
    );
    for await (const { place, structure, bytes } of parts) {
      const text = readBody(structure, part => bytes.get(part));
      texts.push({ place, files: filesOf(structure), text, hasFiles: false });
    }
    return texts;
  };
  for (const portion of portionsOf([...planned.values()], ({ textLength }) => textLength)) {
    const there = portion.map(({ place }) => place);
    for await (const texts of inPieces(source, there, fetch)) {
      yield { places: texts.map(({ place }) => place), whole: [], texts };
    }
  }
}

/**
 * Does `work` with messages of the folder. What cannot be had in one go comes in halves: the line may never
 * last long enough, and one message that breaks it must not keep the others from being found.
 */
async function* inPieces<T>(
  source: TextSource,
  places: readonly Place[],
  work: (open: ReadableFolder, places: readonly Place[]) => Promise<T>,
): AsyncGenerator<T> {
  const { engine, connection, folder, onBroken } = source;
  let result: T | undefined;
  try {
    // Less may come through where so much has not.
    const how = places.length > 1 ? 'once' : 'use';
    result = await connection()[how]('background', session =>
      session.inFolder(folder.path, async open => {
        const there = engine.places.stillIn(open, places);
        return there.length > 0 ? work(open, there) : undefined;
      }),
    );
  } catch (error) {
    // Each further question would keep the door shut for longer.
    if (isForTooMuch(error)) throw error;
    // The folder does not open: it is closed to us, or was deleted or renamed just now.
    if (error instanceof ServerRefusal && error.isOfWholeFolder) return;
    if (places.length === 1) return onBroken(places[0], error);
    const middle = Math.ceil(places.length / 2);
    yield* inPieces(source, places.slice(0, middle), work);
    yield* inPieces(source, places.slice(middle), work);
    return;
  }
  if (result !== undefined) yield result;
}

/** Each has at least one item, however large. */
function* portionsOf<Item>(
  items: readonly Item[],
  bytesOf: (item: Item) => number,
): Generator<readonly Item[]> {
  let portion: Item[] = [];
  let sum = 0;
  for (const item of items) {
    const bytes = bytesOf(item);
    if (portion.length > 0 && sum + bytes > MOST_BYTES_AT_ONCE) {
      yield portion;
      [portion, sum] = [[], 0];
    }
    portion.push(item);
    sum += bytes;
  }
  if (portion.length > 0) yield portion;
}

import type { WantedPart } from '../connection/open-folder';
import type { ReadableFolder } from '../connection/reading-session';
import type { Engine } from '../engine';
import type { Place } from '../mail/places';
import { MOST_TEXT_BYTES, readStructure, type FilePart, type MessageStructure } from '../message';

/** Files that come along with a text, decoded. */
const MOST_FILE_BYTES = 8_000_000;

/** The text parts of a message, and some of its files, as they were sent. */
export interface ReadParts {
  readonly place: Place;
  readonly structure: MessageStructure;
  readonly files: readonly FilePart[];
  readonly bytes: ReadonlyMap<string, Buffer>;
}

/** What is to be fetched of a message. */
export interface WantedParts extends Omit<ReadParts, 'bytes'> {
  readonly wanted: readonly WantedPart[];
  /** In bytes, as far as the server tells. */
  readonly textLength: number;
}

/**
 * Fetches the texts of messages in the open folder, with files that `isWanted` picks: not all, where
 * they are many.
 */
export async function* readParts(
  open: ReadableFolder,
  places: readonly Place[],
  engine: Pick<Engine, 'account' | 'ids'>,
  isWanted: (file: FilePart) => boolean,
): AsyncGenerator<ReadParts> {
  yield* fetchParts(open, await planParts(open, places, engine, isWanted));
}

/** Finds out what there is to fetch. Messages are missing whose structure the server cannot tell. */
export async function planParts(
  open: ReadableFolder,
  places: readonly Place[],
  { ids, account }: Pick<Engine, 'account' | 'ids'>,
  isWanted: (file: FilePart) => boolean,
): Promise<WantedParts[]> {
  const structures = await open.structures(places.map(({ uid }) => uid));
  return places.flatMap(place => {
    const root = structures.get(place.uid);
    if (!root) return [];
    const owner = { ids, accountId: account.id, messageId: place.messageId };
    const structure = readStructure(root, owner);
    const files = firstWithin(MOST_FILE_BYTES, structure.files.filter(isWanted));
    const wanted = [...textsOf(structure), ...files.map(keyOf)];
    return [{ place, structure, files, wanted, textLength: textLengthOf(structure) }];
  });
}

/** The second half of `readParts`. */
export async function* fetchParts(
  open: ReadableFolder,
  all: readonly WantedParts[],
): AsyncGenerator<ReadParts> {
  for (const alike of groupedByParts(all)) {
    const [{ wanted }] = alike;
    if (wanted.length === 0) {
      for (const one of alike) yield { ...one, bytes: new Map() };
      continue;
    }
    const byUid = new Map(alike.map(one => [one.place.uid, one]));
    for await (const { uid, parts } of open.parts([...byUid.keys()], wanted)) {
      const one = byUid.get(uid);
      if (one) yield { ...one, bytes: parts };
    }
  }
}

/** What is longer is cut: nobody reads that much, and the answer would not be taken whole. */
function textsOf({ body }: MessageStructure): WantedPart[] {
  const texts = body.filter(piece => 'part' in piece);
  const maxLength = Math.floor(MOST_TEXT_BYTES / texts.length);
  return texts.map(({ part }) => ({ key: part, maxLength }));
}

function textLengthOf({ body }: MessageStructure): number {
  const sum = body.reduce((bytes, piece) => bytes + ('part' in piece ? piece.size : 0), 0);
  return Math.min(sum, MOST_TEXT_BYTES);
}

function keyOf({ part }: FilePart): WantedPart {
  return { key: part };
}

function firstWithin(bytes: number, files: readonly FilePart[]): readonly FilePart[] {
  let sum = 0;
  const end = files.findIndex(({ json }) => (sum += json.size) > bytes);
  return end < 0 ? files : files.slice(0, end);
}

/** Messages that are built alike need one command together. */
function groupedByParts(all: readonly WantedParts[]): readonly WantedParts[][] {
  const groups = new Map<string, WantedParts[]>();
  for (const one of all) {
    const key = JSON.stringify(one.wanted);
    const group = groups.get(key);
    if (group) group.push(one);
    else groups.set(key, [one]);
  }
  return [...groups.values()];
}

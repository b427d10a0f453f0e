import type { OpenFolder } from '../connection/open-folder';
import type { Engine } from '../engine';
import type { Place } from '../mail/places';
import { readStructure, type FilePart, type MessageStructure } from '../message';

/** The text parts of a message, and some of its files, as they were sent. */
export interface ReadParts {
  readonly place: Place;
  readonly structure: MessageStructure;
  readonly files: readonly FilePart[];
  readonly bytes: ReadonlyMap<string, Buffer>;
}

/** Fetches the texts of messages in the open folder, with the files that `isWanted` picks. */
export async function* readParts(
  open: OpenFolder,
  places: readonly Place[],
  { ids, account }: Engine,
  isWanted: (file: FilePart) => boolean,
): AsyncGenerator<ReadParts> {
  const structures = await open.structures(places.map(({ uid }) => uid));
  const all = places.flatMap(place => {
    const root = structures.get(place.uid);
    if (!root) return [];
    const owner = { ids, accountId: account.id, messageId: place.messageId };
    const structure = readStructure(root, owner);
    return [{ place, structure, files: structure.files.filter(isWanted) }];
  });
  for (const [names, alike] of groupedByParts(all)) {
    if (names === '') {
      for (const one of alike) yield { ...one, bytes: new Map() };
      continue;
    }
    const byUid = new Map(alike.map(one => [one.place.uid, one]));
    for await (const { uid, parts } of open.parts([...byUid.keys()], names.split(','))) {
      const one = byUid.get(uid);
      if (one) yield { ...one, bytes: parts };
    }
  }
}

/** Messages that are built alike need one command together. */
function groupedByParts(
  all: readonly Omit<ReadParts, 'bytes'>[],
): Map<string, Omit<ReadParts, 'bytes'>[]> {
  const groups = new Map<string, Omit<ReadParts, 'bytes'>[]>();
  for (const one of all) {
    const texts = one.structure.body.flatMap(piece => ('part' in piece ? [piece.part] : []));
    const names = [...texts, ...one.files.map(({ part }) => part)].join();
    const group = groups.get(names);
    if (group) group.push(one);
    else groups.set(names, [one]);
  }
  return groups;
}

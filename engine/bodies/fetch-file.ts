import { Readable } from 'node:stream';
import type { OpenFolder } from '../connection/open-folder';
import type { Urgency } from '../connection/server-connection';
import type { Engine } from '../engine';
import type { Place } from '../mail/places';
import { readStructure, type FilePart } from '../message';
import { decodePieces } from '../message/transfer-encoding';
import type { FileJSON } from '../model-json';
import { saveCachedFile } from './cached-files';

/** Between two slices others get their turn, if the server allows us only one connection. */
const BYTES_PER_SLICE = 4_000_000;

/** Fetches a file of a message on the server, however large. False when there is no such file. */
export async function fetchFile(
  engine: Engine,
  file: FileJSON,
  urgency: Urgency,
): Promise<boolean> {
  const { configDir, places } = engine;
  const [place] = file.messageId ? places.of(file.messageId) : [];
  const found = place && (await findFile(engine, file, place, urgency));
  if (!found) return false;
  const slices = slicesOf(engine, place, found, urgency);
  await saveCachedFile(configDir, file, Readable.from(decodePieces(slices, found.encoding)));
  return true;
}

function findFile(
  engine: Engine,
  { id, messageId }: FileJSON,
  place: Place,
  urgency: Urgency,
): Promise<FilePart | undefined> {
  const { account, ids } = engine;
  return inFolderOf(engine, place, urgency, async open => {
    const structure = (await open.structures([place.uid])).get(place.uid);
    const owner = { ids, accountId: account.id, messageId };
    const all = structure ? readStructure(structure, owner).files : [];
    return all.find(({ json }) => json.id === id);
  });
}

async function* slicesOf(
  engine: Engine,
  place: Place,
  { part }: FilePart,
  urgency: Urgency,
): AsyncGenerator<Buffer> {
  for (let start = 0; ; start += BYTES_PER_SLICE) {
    const slice = await inFolderOf(engine, place, urgency, open =>
      open.slice(place.uid, part, start, BYTES_PER_SLICE),
    );
    if (!slice) throw new Error('The message went away while its file was being fetched');
    yield slice;
    if (slice.length < BYTES_PER_SLICE) return;
  }
}

async function inFolderOf<T>(
  { downloader, folders }: Engine,
  { folderId }: Place,
  urgency: Urgency,
  work: (open: OpenFolder) => Promise<T>,
): Promise<T | undefined> {
  const folder = folders.get(folderId);
  return folder && downloader.use(urgency, session => session.inFolder(folder.path, work));
}

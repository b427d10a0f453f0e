import { Readable } from 'node:stream';
import type { OpenFolder } from '../connection/open-folder';
import type { Urgency } from '../connection/server-connection';
import type { Engine } from '../engine';
import type { Place } from '../mail/places';
import { readStructure, storedPieces, type FilePart } from '../message';
import { decodePieces } from '../message/transfer-encoding';
import type { FileJSON } from '../model-json';
import { saveCachedFile } from './cached-files';

/** Between two slices others get their turn, if the server allows us only one connection. */
const BYTES_PER_SLICE = 4_000_000;

/** The files of one message, as they lie on the server. */
export class FilesOnServer {
  /** Read once for all of them: to tell how a message with thousands is built takes long. */
  private parts: ReadonlyMap<string, FilePart> | undefined;

  constructor(
    private readonly engine: Engine,
    readonly messageId: string,
    private readonly urgency: Urgency,
  ) {}

  /** Brings a file into the cache, however large. False when there is no such file. */
  async fetch(file: FileJSON): Promise<boolean> {
    const { engine, messageId, urgency } = this;
    const [place] = messageId ? engine.places.of(messageId) : [];
    if (!place) return false;
    this.parts ??= await this.readParts(place);
    const found = this.parts?.get(file.id);
    if (!found) return false;
    const slices = slicesOf(engine, place, found, urgency);
    const content = Readable.from(storedPieces(found, decodePieces(slices, found.encoding)));
    await saveCachedFile(engine.configDir, file, content);
    return true;
  }

  private readParts(place: Place): Promise<ReadonlyMap<string, FilePart> | undefined> {
    const { engine, messageId, urgency } = this;
    const { account, ids } = engine;
    return inFolderOf(engine, place, urgency, async open => {
      const structure = (await open.structures([place.uid])).get(place.uid);
      if (!structure) return undefined;
      const { files } = readStructure(structure, { ids, accountId: account.id, messageId });
      return new Map(files.map(file => [file.json.id, file]));
    });
  }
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
  { downloader, folders, places }: Engine,
  place: Place,
  urgency: Urgency,
  work: (open: OpenFolder) => Promise<T>,
): Promise<T | undefined> {
  const folder = folders.get(place.folderId);
  return (
    folder &&
    downloader.use(urgency, session =>
      session.inFolder(folder.path, open => {
        if (places.stillIn(open, [place]).length > 0) return work(open);
        throw new Error('The message has another number by now');
      }),
    )
  );
}

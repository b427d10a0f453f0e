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
    if (!messageId || engine.places.of(messageId).length === 0) return false;
    this.parts ??= await this.readParts();
    const found = this.parts?.get(file.id);
    if (!found) return false;
    const slices = slicesOf(engine, messageId, found, urgency);
    const content = Readable.from(storedPieces(found, decodePieces(slices, found.encoding)));
    await saveCachedFile(engine.configDir, file, content);
    return true;
  }

  private readParts(): Promise<ReadonlyMap<string, FilePart> | undefined> {
    const { engine, messageId, urgency } = this;
    const { account, ids } = engine;
    return whereItLies(engine, messageId, urgency, async (open, { uid }) => {
      const structure = (await open.structures([uid])).get(uid);
      if (!structure) return undefined;
      const { files } = readStructure(structure, { ids, accountId: account.id, messageId });
      return new Map(files.map(file => [file.json.id, file]));
    });
  }
}

async function* slicesOf(
  engine: Engine,
  messageId: string,
  { part }: FilePart,
  urgency: Urgency,
): AsyncGenerator<Buffer> {
  for (let start = 0; ; start += BYTES_PER_SLICE) {
    const slice = await whereItLies(engine, messageId, urgency, (open, { uid }) =>
      open.slice(uid, part, start, BYTES_PER_SLICE),
    );
    if (!slice) throw new Error('The message went away while its file was being fetched');
    yield slice;
    if (slice.length < BYTES_PER_SLICE) return;
  }
}

/** Looked up each time: somebody may archive the message while a large file is on its way. */
async function whereItLies<T>(
  { downloader, folders, places }: Engine,
  messageId: string,
  urgency: Urgency,
  work: (open: OpenFolder, place: Place) => Promise<T>,
): Promise<T | undefined> {
  const [place] = places.of(messageId);
  const folder = place && folders.get(place.folderId);
  return (
    folder &&
    downloader.use(urgency, session =>
      session.inFolder(folder.path, open => {
        if (places.stillIn(open, [place]).length > 0) return work(open, place);
        throw new Error('The message has another number by now');
      }),
    )
  );
}

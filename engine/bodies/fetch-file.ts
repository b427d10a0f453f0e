import { Readable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import type { OpenFolder } from '../connection/open-folder';
import type { Urgency } from '../connection/server-connection';
import type { Engine } from '../engine';
import { keyOf, type Place } from '../mail/places';
import { readStructure, storedPieces, type FilePart } from '../message';
import { decodePieces } from '../message/transfer-encoding';
import type { FileJSON } from '../model-json';
import { saveCachedFile } from './cached-files';

/** Between two slices others get their turn. On a slow line these are smaller: none is to take longer than this. */
const LONGEST_TURN = 2000;
const FIRST_SLICE = 250_000;
const SMALLEST_SLICE = 50_000;
const LARGEST_SLICE = 4_000_000;

/** For a message that is being moved. In milliseconds. */
const BETWEEN_LOOKS = 500;
const MOST_LOOKS = 40;

/** The files of one message, as they lie on the server. */
export class FilesOnServer {
  /** Read once for all of them: to tell how a message with thousands is built takes long. */
  private parts: ReadonlyMap<string, FilePart> | undefined;

  constructor(
    private readonly engine: Engine,
    readonly messageId: string,
    private readonly urgency: Urgency,
    private readonly beforeSlice: () => Promise<void> = () => Promise.resolve(),
  ) {}

  /** Brings a file into the cache, however large. False when there is no such file. */
  async fetch(file: FileJSON): Promise<boolean> {
    const { engine, messageId } = this;
    if (!messageId || engine.places.of(messageId).length === 0) return false;
    this.parts ??= await this.readParts();
    const found = this.parts && partOf(file, this.parts);
    if (!found) return false;
    const slices = decodePieces(this.slicesOf(found), found.encoding);
    const content = Readable.from(storedPieces(found, slices));
    await saveCachedFile(engine.configDir, file, content);
    return true;
  }

  private readParts(): Promise<ReadonlyMap<string, FilePart> | undefined> {
    const { engine, messageId, urgency } = this;
    const { account, ids } = engine;
    return whereItLies(engine, messageId, urgency, async (open, { uid }) => {
      const read = async () => (await open.structures([uid])).get(uid);
      // In a folder that has stayed open, a server may find what is new there only after the first question for it.
      const structure = (await read()) ?? (await read());
      if (!structure) return undefined;
      const { files } = readStructure(structure, { ids, accountId: account.id, messageId });
      return new Map(files.map(file => [file.json.id, file]));
    });
  }

  private async *slicesOf({ part }: FilePart): AsyncGenerator<Buffer> {
    const { engine, messageId, urgency, beforeSlice } = this;
    let length = FIRST_SLICE;
    let duration = 0;
    for (let start = 0; ;) {
      await beforeSlice();
      const slice = await whereItLies(engine, messageId, urgency, async (open, { uid }) => {
        const begin = performance.now();
        const bytes = await open.slice(uid, part, start, length);
        duration = performance.now() - begin;
        return bytes;
      });
      if (!slice) throw new Error('The message went away while its file was being fetched');
      yield slice;
      if (slice.length < length) return;
      start += length;
      const inOneTurn = Math.floor((length * LONGEST_TURN) / duration);
      length = Math.min(Math.max(inOneTurn, SMALLEST_SLICE), LARGEST_SLICE);
    }
  }
}

/** What was sent from here goes on naming its files as the draft did. */
function partOf(
  { id, filename }: FileJSON,
  parts: ReadonlyMap<string, FilePart>,
): FilePart | undefined {
  const named = [...parts.values()].filter(({ json }) => json.filename === filename);
  return parts.get(id) ?? (named.length === 1 ? named[0] : undefined);
}

/**
 * Looked up each time: somebody may archive the message while a large file is on its way. Until it is known where it
 * has come, it is looked for again.
 */
async function whereItLies<T>(
  { downloader, folders, places, wishes }: Engine,
  messageId: string,
  urgency: Urgency,
  work: (open: OpenFolder, place: Place) => Promise<T | undefined>,
): Promise<T | undefined> {
  for (let looks = 1; looks <= MOST_LOOKS; looks++) {
    const [place] = places.of(messageId);
    const folder = place && folders.get(place.folderId);
    if (folder) {
      let isKnownThere = false;
      const found = await downloader.use(urgency, session =>
        session.inFolder(folder.path, async open => {
          isKnownThere = places.stillIn(open, [place]).length > 0;
          return isKnownThere ? work(open, place) : undefined;
        }),
      );
      if (found !== undefined) return found;
      const isMoving = wishes.of(messageId).folderId !== undefined;
      const hasMoved = places.of(messageId).every(other => keyOf(other) !== keyOf(place));
      if (isKnownThere && !isMoving && !hasMoved) return undefined;
    }
    await pause(BETWEEN_LOOKS);
  }
  throw new Error('The message is no longer where it was');
}

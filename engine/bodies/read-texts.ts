import type { ReadableFolder } from '../connection/reading-session';
import type { ObjectIds } from '../ids';
import { describeError } from '../log';
import type { Place } from '../mail/places';
import { filesOf, readRawMessage, type MessageBody, type SaveFile } from '../message';
import type { FileJSON } from '../model-json';
import { saveCachedFile } from './cached-files';

/** Messages up to this size come whole, many with one command. */
const SMALL = 100_000;

/** So that one need not wait for the files of another. More would only fill the memory. */
const READ_AT_ONCE = 8;

/** A message as the server has it, still to be read. */
export interface WholeMessage {
  readonly place: Place;
  readonly source: Uint8Array;
}

export interface ReadText {
  readonly place: Place;
  readonly files: readonly FileJSON[];
  readonly text: MessageBody;
  /** Whether the files of the message were saved too. */
  readonly hasFiles: boolean;
}

/**
 * Fetches the small ones among messages in the open folder. Those that are gone are missing. `next`: from
 * where others will be fetched after these.
 */
export async function fetchSmall(
  open: ReadableFolder,
  places: readonly Place[],
  next: readonly Place[] = [],
): Promise<{ readonly whole: readonly WholeMessage[]; readonly large: readonly Place[] }> {
  const byUid = new Map(places.map(place => [place.uid, place]));
  const whole: WholeMessage[] = [];
  const large: Place[] = [];
  const nextUids = next.map(({ uid }) => uid);
  for await (const { uid, source, size } of open.smallSources([...byUid.keys()], SMALL, nextUids)) {
    const place = byUid.get(uid);
    if (place && size > SMALL) large.push(place);
    else if (place) whole.push({ place, source });
  }
  return { whole, large };
}

export interface MessageToRead extends WholeMessage {
  /** Whether its files are to be kept as well. */
  readonly savesFiles: boolean;
}

export interface MailReaderOptions {
  readonly accountId: string;
  readonly configDir: string;
  readonly ids: ObjectIds;
}

export type ReadResult = ReadText | { readonly error: string };

/** Takes messages apart. Knows neither database nor server: it may run in another thread. */
export async function readMessages(
  messages: readonly MessageToRead[],
  { accountId, configDir, ids }: MailReaderOptions,
): Promise<ReadResult[]> {
  const save: SaveFile = (file, content) => saveCachedFile(configDir, file, content);
  const read = async ({ place, source, savesFiles }: MessageToRead): Promise<ReadResult> => {
    const owner = { ids, accountId, messageId: place.messageId };
    try {
      const bytes = Buffer.from(source.buffer, source.byteOffset, source.byteLength);
      const { structure, text } = await readRawMessage(bytes, owner, savesFiles ? save : undefined);
      return { place, files: filesOf(structure), text, hasFiles: savesFiles };
    } catch (error) {
      return { error: describeError(error) };
    }
  };
  const results: ReadResult[] = [];
  for (let start = 0; start < messages.length; start += READ_AT_ONCE) {
    results.push(...(await Promise.all(messages.slice(start, start + READ_AT_ONCE).map(read))));
  }
  return results;
}

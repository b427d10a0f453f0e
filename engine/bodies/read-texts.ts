import type { ReadableFolder } from '../connection/reading-session';
import type { Engine } from '../engine';
import type { ObjectIds } from '../ids';
import { describeError } from '../log';
import type { Place } from '../mail/places';
import { readBody, readRawMessage, type MessageBody, type SaveFile } from '../message';
import type { MessageStructure } from '../message/structure';
import { saveCachedFile } from './cached-files';
import { readParts } from './read-parts';

/** Messages up to this size come whole, many with one command. */
const SMALL = 100_000;

/** A message as the server has it, still to be read. */
export interface WholeMessage {
  readonly place: Place;
  readonly source: Uint8Array;
}

export interface ReadText {
  readonly place: Place;
  readonly structure: MessageStructure;
  readonly text: MessageBody;
  /** Whether the files of the message were saved too. */
  readonly hasFiles: boolean;
}

export interface FetchedMessages {
  readonly whole: readonly WholeMessage[];
  readonly texts: readonly ReadText[];
}

/** Fetches messages in the open folder: small ones whole, and what the others say. */
export async function fetchMessages(
  open: ReadableFolder,
  places: readonly Place[],
  engine: Pick<Engine, 'account' | 'ids'>,
): Promise<FetchedMessages> {
  const byUid = new Map(places.map(place => [place.uid, place]));
  const whole: WholeMessage[] = [];
  const large: Place[] = [];
  for await (const { uid, source, size } of open.sources([...byUid.keys()], SMALL)) {
    const place = byUid.get(uid);
    if (place && size > SMALL) large.push(place);
    else if (place) whole.push({ place, source });
  }
  const texts: ReadText[] = [];
  for await (const { place, structure, bytes } of readParts(open, large, engine, () => false)) {
    const text = readBody(structure, part => bytes.get(part));
    texts.push({ place, structure, text, hasFiles: false });
  }
  return { whole, texts };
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
  const results: ReadResult[] = [];
  for (const { place, source, savesFiles } of messages) {
    const owner = { ids, accountId, messageId: place.messageId };
    try {
      const bytes = Buffer.from(source.buffer, source.byteOffset, source.byteLength);
      const { structure, text } = await readRawMessage(bytes, owner, savesFiles ? save : undefined);
      results.push({ place, structure, text, hasFiles: savesFiles });
    } catch (error) {
      results.push({ error: describeError(error) });
    }
  }
  return results;
}

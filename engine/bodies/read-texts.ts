import type { OpenFolder } from '../connection/open-folder';
import type { Engine } from '../engine';
import type { Place } from '../mail/places';
import { readBody, readRawMessage, type MessageBody, type SaveFile } from '../message';
import type { MessageStructure } from '../message/structure';
import { readParts } from './read-parts';

/** Messages up to this size come whole, many with one command. */
const SMALL = 100_000;

export interface ReadText {
  readonly place: Place;
  readonly structure: MessageStructure;
  readonly text: MessageBody;
  /** Whether the files of the message were saved too. */
  readonly hasFiles: boolean;
}

/**
 * Fetches what messages in the open folder say. `saveFile`: where the files of a message go that come
 * along with its text; undefined when they are not wanted.
 */
export async function* readTexts(
  open: OpenFolder,
  places: readonly Place[],
  engine: Engine,
  saveFile: (place: Place) => SaveFile | undefined = () => undefined,
): AsyncGenerator<ReadText> {
  const { ids, account, log } = engine;
  const byUid = new Map(places.map(place => [place.uid, place]));
  const large: Place[] = [];
  for await (const { uid, source, size } of open.sources([...byUid.keys()], SMALL)) {
    const place = byUid.get(uid);
    if (!place) continue;
    if (size > SMALL) {
      large.push(place);
      continue;
    }
    const owner = { ids, accountId: account.id, messageId: place.messageId };
    const save = saveFile(place);
    try {
      const { structure, text } = await readRawMessage(source, owner, save);
      yield { place, structure, text, hasFiles: save !== undefined };
    } catch (error) {
      log.write('The text of a message cannot be read', error);
    }
  }
  for await (const { place, structure, bytes } of readParts(open, large, engine, () => false)) {
    const text = readBody(structure, part => bytes.get(part));
    yield { place, structure, text, hasFiles: false };
  }
}

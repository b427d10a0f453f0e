import type { OpenFolder } from '../connection/open-folder';
import type { ServerConnection, Urgency } from '../connection/server-connection';
import { ServerRefusal } from '../connection/server-refusal';
import { filesOfDraft } from '../drafts/files-of-draft';
import { isWrittenSince } from '../drafts/unseen-text';
import type { Engine } from '../engine';
import type { MailReader } from '../mail/mail-reader';
import { mark, markOnce } from '../mail/marks';
import type { Place } from '../mail/places';
import {
  filesOf,
  HeaderFields,
  isCalendar,
  readBody,
  storedContent,
  type MessageBody,
} from '../message';
import type { FileJSON, HeaderFieldJSON } from '../model-json';
import { decodeTransfer } from '../message/transfer-encoding';
import { saveCachedFile } from './cached-files';
import { oweDownloads } from './downloads';
import { noteToldNews } from './told-news';
import { readParts, type ReadParts } from './read-parts';
import { fetchSmall, readMessages } from './read-texts';

/** Pictures inside the text up to this size are there when it appears. */
const LARGEST_WITH_TEXT = 1_000_000;

export interface BodyFetch {
  readonly engine: Engine;
  readonly connection: ServerConnection;
  readonly urgency: Urgency;
  /**
   * Whether somebody has asked for the text: then the line carries it. Texts that are fetched ahead
   * are read from the database, and would only push gigabytes through every window.
   */
  readonly isAsked: boolean;
}

interface OpenFetch extends BodyFetch {
  /** Of new mail, by message. */
  readonly headers: ReadonlyMap<string, readonly HeaderFieldJSON[]>;
}

/** Fetches the texts of messages that lie in one folder, and notes the files that are to follow. */
export async function fetchBodies(fetch: BodyFetch, known: readonly Place[]): Promise<void> {
  const { engine, connection, urgency } = fetch;
  const folder = known.length > 0 && engine.folders.get(known[0].folderId);
  if (!folder) return;
  await connection.use(urgency, session =>
    session.inFolder(folder.path, async open => {
      const places = engine.places.stillIn(open, known);
      if (places.length === 0) return;
      const openFetch = { ...fetch, headers: await headersOfNews(engine, open, places) };
      const all = readParts(
        open,
        places,
        engine,
        ({ json }) => json.size <= LARGEST_WITH_TEXT && (!!json.contentId || isCalendar(json)),
      );
      const missing = new Map(places.map(place => [place.messageId, place]));
      for await (const parts of all) {
        missing.delete(parts.place.messageId);
        await saveParts(openFetch, parts);
      }
      if (missing.size === 0) return;
      // The server cannot tell how they are built.
      const { whole } = await fetchSmall(open, [...missing.values()]);
      const messages = whole.map(message => ({ ...message, savesFiles: false }));
      const options = { ...engine, accountId: engine.account.id };
      for (const result of await readMessages(messages, options)) {
        if ('error' in result) engine.log.write(`A text cannot be read: ${result.error}`);
        else saveBody(openFetch, result.place, result.files, result.text, new Map());
      }
    }),
  );
}

async function saveParts(
  fetch: OpenFetch,
  { place, structure, files, bytes }: ReadParts,
): Promise<void> {
  const sizes = new Map<string, number>();
  for (const file of files) {
    const { part, encoding, json } = file;
    const decoded = decodeTransfer(bytes.get(part) ?? Buffer.alloc(0), encoding);
    const content = storedContent(file, decoded);
    await saveCachedFile(fetch.engine.configDir, json, content);
    sizes.set(json.id, content.length);
  }
  const text = readBody(structure, part => bytes.get(part));
  saveBody(fetch, place, filesOf(structure), text, sizes);
}

/** `sizes`: of the files that are here already, by id. */
function saveBody(
  { engine, isAsked, headers }: OpenFetch,
  place: Place,
  files: readonly FileJSON[],
  text: MessageBody,
  sizes: ReadonlyMap<string, number>,
): void {
  // The person's rules wait for the text of new mail. What they file, nobody is to be notified of.
  const isUrgent = isAsked || waitsForRules(engine.store, place.messageId);
  engine.store.change(isUrgent ? 'now' : 'soon', change => {
    const message = change.message(place.messageId);
    if (!message || isWrittenSince(engine, message, place)) return;
    const { body, plaintext, snippet } = text;
    const known = message.draft ? filesOfDraft(files, text) : files;
    const row = {
      ...message,
      files: known.map(file => ({ ...file, size: sizes.get(file.id) ?? file.size })),
      snippet,
      plaintext,
    };
    const isNew = waitsForRules(change, message.id) && markOnce(change, message.id, mark.ruled);
    const headerFields = headers.get(message.id);
    if (isNew) noteToldNews(engine.state, message, headerFields);
    if (!isAsked && !isNew) change.storeBody(message.id, body);
    change.saveMessage(row, {
      ...((isAsked || isNew) && { body }),
      ...(isNew && { fullSyncComplete: true, ...(headerFields && { headerFields }) }),
    });
    const later = files.filter(({ id }) => !sizes.has(id));
    oweDownloads(change, message.id, later);
  });
}

/** Only mail that was announced as new goes through the person's mail rules. */
function waitsForRules({ database }: MailReader, messageId: string): boolean {
  const marks = `marks & ${mark.announced | mark.ruled} = ${mark.announced}`;
  return !!database.get(`SELECT 1 FROM EngineMessage WHERE id = ? AND ${marks}`, messageId);
}

/** Mail rules may ask for any field, and run here where the mail server doesn't carry them out. */
async function headersOfNews(
  { log, store }: Engine,
  open: OpenFolder,
  places: readonly Place[],
): Promise<OpenFetch['headers']> {
  const news = places.filter(({ messageId }) => waitsForRules(store, messageId));
  if (news.length === 0) return new Map();
  const headers = await open.headers(news.map(({ uid }) => uid)).catch((error: unknown) => {
    if (!(error instanceof ServerRefusal)) throw error;
    // One broken message would otherwise keep the texts of all others away, and with them every rule.
    log.write('The headers of new mail could not be read', error);
    return new Map<number, Buffer>();
  });
  const fields = news.flatMap(({ messageId, uid }): [string, HeaderFieldJSON[]][] => {
    const header = headers.get(uid);
    return header ? [[messageId, new HeaderFields(header).all()]] : [];
  });
  return new Map(fields);
}

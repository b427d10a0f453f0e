import type { OpenFolder } from '../connection/open-folder';
import type { ServerConnection, Urgency } from '../connection/server-connection';
import type { Engine } from '../engine';
import type { MailChange } from '../mail/mail-change';
import { mark, markOnce } from '../mail/marks';
import type { Place } from '../mail/places';
import { isCalendar, readStructure, type FilePart, type MessageStructure } from '../message';
import { readBody } from '../message/body';
import { decodeTransfer } from '../message/transfer-encoding';
import { saveCachedFile } from './cached-files';
import { oweDownloads } from './downloads';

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

interface Wanted {
  readonly place: Place;
  readonly structure: MessageStructure;
  /** Files that have to be there when the text appears. */
  readonly files: readonly FilePart[];
}

/** Fetches the texts of messages that lie in one folder, and notes the files that are to follow. */
export async function fetchBodies(fetch: BodyFetch, places: readonly Place[]): Promise<void> {
  const { engine, connection, urgency } = fetch;
  const folder = places.length > 0 && engine.folders.get(places[0].folderId);
  if (!folder) return;
  await connection.use(urgency, session =>
    session.inFolder(folder.path, async open => {
      for (const wanted of groupsOf(await structuresOf(open, places, engine))) {
        const { structure, files } = wanted[0];
        const parts = [...textPartsOf(structure), ...files.map(({ part }) => part)];
        if (parts.length === 0) {
          for (const one of wanted) await saveBody(fetch, one, new Map());
          continue;
        }
        const byUid = new Map(wanted.map(one => [one.place.uid, one]));
        for await (const { uid, parts: bytes } of open.parts([...byUid.keys()], parts)) {
          const one = byUid.get(uid);
          if (one) await saveBody(fetch, one, bytes);
        }
      }
    }),
  );
}

async function structuresOf(
  open: OpenFolder,
  places: readonly Place[],
  { ids, account }: Engine,
): Promise<Wanted[]> {
  const structures = await open.structures(places.map(({ uid }) => uid));
  return places.flatMap(place => {
    const root = structures.get(place.uid);
    if (!root) return [];
    const owner = { ids, accountId: account.id, messageId: place.messageId };
    const structure = readStructure(root, owner);
    const files = structure.files.filter(
      ({ json }) => json.size <= LARGEST_WITH_TEXT && (json.contentId || isCalendar(json)),
    );
    return [{ place, structure, files }];
  });
}

/** Messages that are built alike need one command together. */
function groupsOf(wanted: readonly Wanted[]): Wanted[][] {
  const groups = new Map<string, Wanted[]>();
  for (const one of wanted) {
    const parts = [...textPartsOf(one.structure), ...one.files.map(({ part }) => part)];
    const group = groups.get(parts.join());
    if (group) group.push(one);
    else groups.set(parts.join(), [one]);
  }
  return [...groups.values()];
}

function textPartsOf({ body }: MessageStructure): string[] {
  return body.flatMap(piece => ('part' in piece ? [piece.part] : []));
}

async function saveBody(
  { engine, isAsked }: BodyFetch,
  { place, structure, files }: Wanted,
  bytes: ReadonlyMap<string, Buffer>,
): Promise<void> {
  for (const { part, encoding, json } of files) {
    const content = decodeTransfer(bytes.get(part) ?? Buffer.alloc(0), encoding);
    await saveCachedFile(engine.configDir, json, content);
  }
  const { body, plaintext, snippet } = readBody(structure, part => bytes.get(part));
  const later = structure.files.filter(file => !files.includes(file));
  engine.store.change(isAsked ? 'now' : 'soon', change => {
    const message = change.message(place.messageId);
    if (!message) return;
    const row = {
      ...message,
      files: structure.files.map(({ json }) => json),
      snippet,
      plaintext,
    };
    const isNew = isAnnounced(change, message.id) && markOnce(change, message.id, mark.ruled);
    if (!isAsked && !isNew) change.storeBody(message.id, body);
    change.saveMessage(row, {
      ...((isAsked || isNew) && { body }),
      ...(isNew && { fullSyncComplete: true }),
    });
    oweDownloads(change, message.id, later);
  });
}

/** Only mail that was announced as new goes through the person's mail rules. */
function isAnnounced(change: MailChange, messageId: string): boolean {
  return !!change.database.get(
    `SELECT 1 FROM EngineMessage WHERE id = ? AND marks & ${mark.announced}`,
    messageId,
  );
}

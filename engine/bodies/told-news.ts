import type { Engine } from '../engine';
import type { HeaderFieldJSON, MessageJSON } from '../model-json';
import type { StateFile } from '../state-file';

/**
 * New mail of which the client has been told, until it says that the person's mail rules have run. It can end in
 * the midst of them.
 */
export const toldNewsTables = [
  `CREATE TABLE IF NOT EXISTS ToldNews (
    messageId TEXT PRIMARY KEY,
    folderId TEXT NOT NULL,
    toldAt INTEGER NOT NULL
  ) WITHOUT ROWID`,
  `CREATE TABLE IF NOT EXISTS ToldHeader (
    messageId TEXT PRIMARY KEY,
    fields TEXT NOT NULL,
    toldAt INTEGER NOT NULL
  )`,
];
/** The hosted service's browsers never say it: their lines are kept for them. */
const REMEMBERED_SECONDS = 30 * 24 * 60 * 60;
/** Headers take up room, and the database has none of them. */
const HEADERS_REMEMBERED_SECONDS = 4 * 24 * 60 * 60;

export function noteToldNews(
  state: StateFile,
  { id, folder }: MessageJSON,
  headerFields: readonly HeaderFieldJSON[] | undefined,
): void {
  state.run(
    'INSERT OR IGNORE INTO ToldNews (messageId, folderId, toldAt) VALUES (?, ?, unixepoch())',
    id,
    folder.id,
  );
  if (!headerFields) return;
  state.run('DELETE FROM ToldHeader WHERE toldAt < unixepoch() - ?', HEADERS_REMEMBERED_SECONDS);
  state.run(
    'INSERT OR IGNORE INTO ToldHeader (messageId, fields, toldAt) VALUES (?, ?, unixepoch())',
    id,
    JSON.stringify(headerFields),
  );
}

export function forgetToldNews(state: StateFile, messageIds: readonly string[]): void {
  for (const table of ['ToldNews', 'ToldHeader']) {
    state.run(
      `DELETE FROM ${table} WHERE messageId IN (SELECT value FROM json_each(?))`,
      JSON.stringify(messageIds),
    );
  }
}

/** What the client's rules have not come to. */
export function unsortedNews(state: StateFile): string[] {
  state.run('DELETE FROM ToldNews WHERE toldAt < unixepoch() - ?', REMEMBERED_SECONDS);
  return state
    .all<{ messageId: string }>('SELECT messageId FROM ToldNews')
    .map(({ messageId }) => messageId);
}

/** Tells once more of those that are still to be sorted, and lie somewhere. */
export function repeatNews({ places, state, store }: Engine, messageIds: readonly string[]): void {
  const told = state.all<{ messageId: string; folderId: string; fields: string | null }>(
    `SELECT messageId, folderId, fields FROM ToldNews LEFT JOIN ToldHeader USING (messageId)
      WHERE messageId IN (SELECT value FROM json_each(?))`,
    JSON.stringify(messageIds),
  );
  store.change('now', change => {
    for (const { messageId, folderId, fields } of told) {
      const message = change.message(messageId);
      const body = store.body(messageId);
      if (!message || body === undefined || places.of(messageId).length === 0) continue;
      const hasMoved = message.folder.id !== folderId;
      change.saveMessage(message, {
        body,
        fullSyncComplete: true,
        ...(fields && { headerFields: JSON.parse(fields) as HeaderFieldJSON[] }),
        ...(hasMoved && { hasMoved }),
      });
    }
  });
}

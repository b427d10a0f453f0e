import type { Engine } from '../engine';
import type { MessageJSON } from '../model-json';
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
];
/** The hosted service's browsers never say it: their lines are kept for them. */
const REMEMBERED_SECONDS = 30 * 24 * 60 * 60;

export function noteToldNews(state: StateFile, { id, folder }: MessageJSON): void {
  state.run('INSERT OR IGNORE INTO ToldNews VALUES (?, ?, unixepoch())', id, folder.id);
}

export function forgetToldNews(state: StateFile, messageIds: readonly string[]): void {
  state.run(
    'DELETE FROM ToldNews WHERE messageId IN (SELECT value FROM json_each(?))',
    JSON.stringify(messageIds),
  );
}

/** Tells once more of what the client's rules have not come to. */
export function repeatNews({ state, store }: Engine): void {
  state.run('DELETE FROM ToldNews WHERE toldAt < unixepoch() - ?', REMEMBERED_SECONDS);
  const told = state.all<{ messageId: string; folderId: string }>('SELECT * FROM ToldNews');
  if (told.length === 0) return;
  store.change('now', change => {
    for (const { messageId, folderId } of told) {
      const message = change.message(messageId);
      const body = store.body(messageId);
      if (!message || body === undefined) continue;
      const hasMoved = message.folder.id !== folderId;
      change.saveMessage(message, {
        body,
        fullSyncComplete: true,
        ...(hasMoved && { hasMoved }),
      });
    }
  });
}

import type { StateFile } from '../state-file';

/**
 * From which UID on the mail of each folder counts as new: what lay there when the database began to
 * hold the folder does not, nor what it has taken in since. Noted outside the database: otherwise
 * months of mail would be announced again after a rebuild, and forwarded by the person's mail rules.
 */
export const firstSightTables = [
  `CREATE TABLE IF NOT EXISTS FirstSight (
    path TEXT PRIMARY KEY,
    uidValidity INTEGER NOT NULL,
    uidNext INTEGER NOT NULL,
    since INTEGER NOT NULL
  ) WITHOUT ROWID`,
];

export interface FolderNumbering {
  readonly path: string;
  readonly uidValidity: number;
  readonly uidNext: number;
}

/** The first UID of the folder that counts as new. */
export function firstNewUid(state: StateFile, folder: FolderNumbering): number {
  const known = state.get<FolderNumbering>('SELECT * FROM FirstSight WHERE path = ?', folder.path);
  // The server has numbered its messages anew: all that lies there now is old.
  return known?.uidValidity === folder.uidValidity ? known.uidNext : folder.uidNext;
}

/**
 * Whether the server had the message well before the database began to hold the folder. Another
 * program has moved it here then, which gives it a high UID without making it new. The hour is for
 * clocks that disagree.
 */
export function isFromBefore(state: StateFile, path: string, arrivedAt: Date): boolean {
  const since = firstSeenAt(state, path);
  return since !== undefined && arrivedAt.getTime() / 1000 < since - 60 * 60;
}

/** When the database began to hold the folder, in Unix seconds. */
export function firstSeenAt(state: StateFile, path: string): number | undefined {
  return state.get<{ since: number }>('SELECT since FROM FirstSight WHERE path = ?', path)?.since;
}

/** The database begins to hold the folder. */
export function noteFirstSight(state: StateFile, folder: FolderNumbering): void {
  state.run('DELETE FROM FirstSight WHERE path = ?', folder.path);
  noteSeen(state, folder);
}

/** All that lies in the folder below `uidNext` is old from now on, whatever becomes of the database. */
export function noteSeen(state: StateFile, { path, uidValidity, uidNext }: FolderNumbering): void {
  state.run(
    `INSERT INTO FirstSight (path, uidValidity, uidNext, since) VALUES (?, ?, ?, unixepoch())
      ON CONFLICT DO UPDATE SET uidValidity = excluded.uidValidity, uidNext = excluded.uidNext
      WHERE excluded.uidValidity != uidValidity OR excluded.uidNext > uidNext`,
    path,
    uidValidity,
    uidNext,
  );
}

/** What has arrived in the folder since is new all the same. */
export function noteRenamedSight(state: StateFile, from: string, to: string): void {
  state.run('UPDATE OR REPLACE FirstSight SET path = ? WHERE path = ?', to, from);
}

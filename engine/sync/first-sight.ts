import type { StateFile } from '../state-file';

/**
 * From which UID on the mail of each folder counts as new. Noted when this account first saw the
 * folder, outside the database: after a rebuild months of mail would otherwise be announced again,
 * and forwarded by the person's mail rules.
 */
export const firstSightTables = [
  `CREATE TABLE IF NOT EXISTS FirstSight (
    path TEXT PRIMARY KEY,
    uidValidity INTEGER NOT NULL,
    uidNext INTEGER NOT NULL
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
  if (known && known.uidValidity === folder.uidValidity) return known.uidNext;
  state.run(
    'INSERT OR REPLACE INTO FirstSight (path, uidValidity, uidNext) VALUES (?, ?, ?)',
    folder.path,
    folder.uidValidity,
    folder.uidNext,
  );
  return folder.uidNext;
}

/** What has arrived in the folder since is new all the same. */
export function noteRenamedSight(state: StateFile, from: string, to: string): void {
  state.run('UPDATE OR REPLACE FirstSight SET path = ? WHERE path = ?', to, from);
}

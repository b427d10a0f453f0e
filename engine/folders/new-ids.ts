import type { StateFile } from '../state-file';

/** Of renamed folders, by the ids that they had. Tasks that wait may name them so, also after a restart. */
export const newIdTables = [
  `CREATE TABLE IF NOT EXISTS FolderNewId (formerId TEXT PRIMARY KEY, id TEXT NOT NULL)
    WITHOUT ROWID`,
];

export function newIdOf(state: StateFile, formerId: string): string | undefined {
  return state.get<{ id: string }>('SELECT id FROM FolderNewId WHERE formerId = ?', formerId)?.id;
}

/** Another folder has taken the name, and with it the id. */
export function forgetNewId(state: StateFile, formerId: string): void {
  state.run('DELETE FROM FolderNewId WHERE formerId = ?', formerId);
}

export function noteNewId(state: StateFile, formerId: string, id: string): void {
  state.write(() => {
    // A folder that gets an earlier name again would otherwise lead round in circles.
    state.run('DELETE FROM FolderNewId WHERE formerId = ?', id);
    state.run('INSERT OR REPLACE INTO FolderNewId (formerId, id) VALUES (?, ?)', formerId, id);
  });
}

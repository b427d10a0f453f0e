import type { FolderRole } from '../model-json';
import type { StateFile } from '../state-file';

/** The folders that the person has chosen for sent mail, drafts and so on. */
export const chosenRoleTables = [
  'CREATE TABLE IF NOT EXISTS ChosenRole (role TEXT PRIMARY KEY, path TEXT NOT NULL) WITHOUT ROWID',
];

export function chosenRoles(state: StateFile): Map<string, FolderRole> {
  const rows = state.all<{ role: FolderRole; path: string }>('SELECT role, path FROM ChosenRole');
  return new Map(rows.map(({ role, path }) => [path, role]));
}

export function chooseRole(state: StateFile, role: FolderRole, path: string): void {
  state.write(() => {
    // A folder has one role: chosen for another, it gives up the first.
    state.run('DELETE FROM ChosenRole WHERE path = ?', path);
    state.run('INSERT OR REPLACE INTO ChosenRole (role, path) VALUES (?, ?)', role, path);
  });
}

export function noteRenamedChoice(state: StateFile, from: string, to: string): void {
  state.run('UPDATE OR REPLACE ChosenRole SET path = ? WHERE path = ?', to, from);
}

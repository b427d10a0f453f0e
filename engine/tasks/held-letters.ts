import type { TaskJSON } from '../model-json';
import type { StateFile } from '../state-file';

/**
 * Letters about changes that the calendar's server has not looked at, since it refuses the login. The changes wait
 * without a task, and whatever brings them there frees their letters.
 */
export const heldLetterTables = [
  `CREATE TABLE IF NOT EXISTS HeldLetter (
    id TEXT PRIMARY KEY,
    objectId TEXT NOT NULL,
    isFree INTEGER NOT NULL DEFAULT 0,
    task TEXT NOT NULL
  )`,
];

/** @param undoneTaskId the change that this one takes back: nobody has heard of it yet */
export function holdLetters(
  state: StateFile,
  objectId: string,
  letters: readonly TaskJSON[],
  undoneTaskId?: string,
): void {
  const isUnheard =
    undoneTaskId !== undefined &&
    state.get('SELECT 1 FROM HeldLetter WHERE instr(id, ?) = 1', `${undoneTaskId}-`);
  if (isUnheard) {
    state.run('DELETE FROM HeldLetter WHERE instr(id, ?) = 1', `${undoneTaskId}-`);
    return;
  }
  for (const letter of letters) {
    state.run(
      'INSERT OR IGNORE INTO HeldLetter (id, objectId, task) VALUES (?, ?, ?)',
      letter.id,
      objectId,
      JSON.stringify(letter),
    );
  }
}

/** The server has what they are about. Returns whether there are any. */
export function freeLetters(state: StateFile, objectId: string): boolean {
  if (!state.get('SELECT 1 FROM HeldLetter WHERE objectId = ?', objectId)) return false;
  state.run('UPDATE HeldLetter SET isFree = 1 WHERE objectId = ?', objectId);
  return true;
}

/** In the order in which they were written. */
export const freedLetters = (state: StateFile): TaskJSON[] =>
  state
    .all<{ task: string }>('SELECT task FROM HeldLetter WHERE isFree = 1 ORDER BY rowid')
    .map(({ task }) => JSON.parse(task) as TaskJSON);

export function forgetHeldLetter(state: StateFile, id: string): void {
  state.run('DELETE FROM HeldLetter WHERE id = ?', id);
}

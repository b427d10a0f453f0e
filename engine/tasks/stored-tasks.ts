import type { TaskJSON } from '../model-json';
import type { StateFile } from '../state-file';

export const storedTaskTables = [
  `CREATE TABLE IF NOT EXISTS StoredTask (
    position INTEGER PRIMARY KEY AUTOINCREMENT,
    id TEXT NOT NULL UNIQUE,
    task TEXT NOT NULL,
    notes TEXT NOT NULL,
    hasBegun INTEGER NOT NULL DEFAULT 0,
    isUndone INTEGER NOT NULL DEFAULT 0,
    finishedAt INTEGER
  )`,
  'CREATE INDEX IF NOT EXISTS StoredTaskFinished ON StoredTask (finishedAt)',
];

const DAY = 86_400;
/** A draft is saved every few seconds: kept for a day, its texts would fill the disk. */
const WITH_TEXTS = new Set(['SyncbackDraftTask', 'SendDraftTask']);

export interface StoredTask {
  readonly task: TaskJSON;
  readonly notes: unknown;
  /** The server's half was begun, by this engine or one before it. */
  readonly hasBegun: boolean;
}

interface Row {
  readonly task: string;
  readonly notes: string;
  readonly hasBegun: number;
}

/**
 * The tasks, with their notes, as they survive a crash and a deleted database. Finished ones stay
 * for a day: an undo reads in them how things were before.
 */
export class StoredTasks {
  constructor(private readonly state: StateFile) {}

  /** False when the task is known already. */
  add(task: TaskJSON, notes: unknown): boolean {
    const { changes } = this.state.run(
      'INSERT OR IGNORE INTO StoredTask (id, task, notes) VALUES (?, ?, ?)',
      task.id,
      JSON.stringify(task),
      JSON.stringify(notes ?? null),
    );
    return changes > 0;
  }

  begin(id: string): void {
    this.state.run('UPDATE StoredTask SET hasBegun = 1 WHERE id = ?', id);
  }

  finish({ id, __cls }: TaskJSON): void {
    this.state.run('UPDATE StoredTask SET finishedAt = ? WHERE id = ?', now(), id);
    if (!WITH_TEXTS.has(__cls)) return;
    this.state.run("UPDATE StoredTask SET task = '', notes = '' WHERE id = ?", id);
  }

  /** In the order in which they came. */
  unfinished(): StoredTask[] {
    return this.state
      .all<Row>('SELECT * FROM StoredTask WHERE finishedAt IS NULL ORDER BY position')
      .map(({ task, notes, hasBegun }) => ({
        task: JSON.parse(task) as TaskJSON,
        notes: JSON.parse(notes) as unknown,
        hasBegun: hasBegun !== 0,
      }));
  }

  /**
   * The notes of the newest task that fits and was not undone before. From now on it counts as
   * undone: a second undo concerns an earlier change.
   */
  notesToUndo(fits: (task: TaskJSON) => boolean): unknown {
    const rows = this.state.all<Row & { id: string }>(
      "SELECT * FROM StoredTask WHERE isUndone = 0 AND task != '' ORDER BY position DESC",
    );
    const row = rows.find(({ task }) => fits(JSON.parse(task) as TaskJSON));
    if (!row) return undefined;
    this.state.run('UPDATE StoredTask SET isUndone = 1 WHERE id = ?', row.id);
    return JSON.parse(row.notes);
  }

  /** Unix seconds; undefined while the task is unfinished or when it is no longer known. */
  finishedAt(id: string): number | undefined {
    const row = this.state.get<{ finishedAt: number | null }>(
      'SELECT finishedAt FROM StoredTask WHERE id = ?',
      id,
    );
    return row?.finishedAt ?? undefined;
  }

  forgetOld(): void {
    this.state.run('DELETE FROM StoredTask WHERE finishedAt < ?', now() - DAY);
  }
}

function now(): number {
  return Math.floor(Date.now() / 1000);
}

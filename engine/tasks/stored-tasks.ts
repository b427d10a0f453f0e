import type { TaskJSON } from '../model-json';
import type { StateFile } from '../state-file';
import { davTaskClasses } from './dav-task-classes';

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
  /** What a task changes: to look for it in the notes of hundreds, photos included, would take minutes. */
  `CREATE TABLE IF NOT EXISTS StoredTaskObject (
    objectId TEXT NOT NULL,
    taskId TEXT NOT NULL,
    PRIMARY KEY (objectId, taskId)
  ) WITHOUT ROWID`,
];

const DAY = 86_400;
/** A draft is saved every few seconds, and cards have photos: kept for a day, they would fill the disk. */
const WITH_TEXTS = new Set([
  ...['SyncbackDraftTask', 'SendDraftTask'],
  // An undo brings deleted contacts back from the notes.
  ...davTaskClasses.filter(name => name !== 'DestroyContactTask'),
]);

export interface StoredTask {
  readonly task: TaskJSON;
  /** undefined when the task has only been received: nobody has looked at it yet. */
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
 * for a day: an undo reads in them how things were before, and a client that has heard nothing of a
 * task hands it over once more.
 */
export class StoredTasks {
  constructor(private readonly state: StateFile) {}

  isKnown(id: string): boolean {
    return !!this.state.get('SELECT 1 FROM StoredTask WHERE id = ?', id);
  }

  /** For tasks that nobody can look at yet. */
  receive(tasks: readonly TaskJSON[]): void {
    this.state.write(() => {
      for (const task of tasks) {
        this.state.run(
          "INSERT OR IGNORE INTO StoredTask (id, task, notes) VALUES (?, ?, '')",
          task.id,
          JSON.stringify(task),
        );
      }
    });
  }

  add(task: TaskJSON, notes: unknown, objectIds: readonly string[] = []): void {
    this.state.write(() => {
      this.state.run(
        `INSERT INTO StoredTask (id, task, notes) VALUES (?, ?, ?)
          ON CONFLICT (id) DO UPDATE SET notes = excluded.notes`,
        task.id,
        JSON.stringify(task),
        JSON.stringify(notes ?? null),
      );
      this.noteObjects(task, objectIds);
    });
  }

  noteObjects({ id }: TaskJSON, objectIds: readonly string[]): void {
    for (const objectId of objectIds) {
      this.state.run(
        'INSERT OR IGNORE INTO StoredTaskObject (objectId, taskId) VALUES (?, ?)',
        objectId,
        id,
      );
    }
  }

  /** Whether an unfinished task, save the named one, changes this object. */
  areAbout(objectId: string, except: string): boolean {
    const row = this.state.get(
      `SELECT 1 FROM StoredTaskObject JOIN StoredTask ON id = taskId
        WHERE objectId = ? AND taskId != ? AND finishedAt IS NULL`,
      objectId,
      except,
    );
    return row !== undefined;
  }

  /** Whether a task is still to be done whose id begins like this. */
  areToCome(beginning: string): boolean {
    const row = this.state.get(
      'SELECT 1 FROM StoredTask WHERE finishedAt IS NULL AND instr(id, ?) = 1',
      beginning,
    );
    return row !== undefined;
  }

  begin(id: string): void {
    this.state.run('UPDATE StoredTask SET hasBegun = 1 WHERE id = ?', id);
  }

  finish({ id, __cls }: TaskJSON): void {
    this.state.run('UPDATE StoredTask SET finishedAt = ? WHERE id = ?', now(), id);
    if (!WITH_TEXTS.has(__cls)) return;
    this.state.run("UPDATE StoredTask SET task = '', notes = '' WHERE id = ?", id);
  }

  /**
   * Nothing more is done with those that somebody has looked at. They stay known. Tasks of calendars and
   * contacts go on: what they name is found again by the same ids.
   */
  dropStarted(): void {
    this.state.run(
      `UPDATE StoredTask SET task = '', notes = '', finishedAt = IFNULL(finishedAt, ?)
        WHERE notes != '' AND task ->> '$.__cls' NOT IN (${davTaskClasses.map(() => '?').join()})`,
      now(),
      ...davTaskClasses,
    );
  }

  /** In the order in which they came. */
  unfinished(): StoredTask[] {
    return this.state
      .all<Row>('SELECT * FROM StoredTask WHERE finishedAt IS NULL ORDER BY position')
      .map(({ task, notes, hasBegun }) => ({
        task: JSON.parse(task) as TaskJSON,
        notes: notes === '' ? undefined : (JSON.parse(notes) as unknown),
        hasBegun: hasBegun !== 0,
      }));
  }

  /** Also of a finished task, for a day. */
  notesOf(id: string): unknown {
    const row = this.state.get<Row>("SELECT * FROM StoredTask WHERE id = ? AND notes != ''", id);
    return row && JSON.parse(row.notes);
  }

  /**
   * The notes of the newest task that fits and was not undone before, and those of all tasks since. From now
   * on it counts as undone: a second undo concerns an earlier change.
   */
  notesToUndo(
    fits: (task: TaskJSON) => boolean,
  ): { readonly notes: unknown; readonly since: readonly unknown[] } | undefined {
    const rows = this.state.all<Row & { id: string }>(
      "SELECT * FROM StoredTask WHERE isUndone = 0 AND notes != '' ORDER BY position DESC",
    );
    const index = rows.findIndex(({ task }) => fits(JSON.parse(task) as TaskJSON));
    const row = rows[index];
    if (!row) return undefined;
    this.state.run('UPDATE StoredTask SET isUndone = 1 WHERE id = ?', row.id);
    const since = rows.slice(0, index).map(({ notes }) => JSON.parse(notes) as unknown);
    return { notes: JSON.parse(row.notes), since };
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
    this.state.run(
      `DELETE FROM StoredTaskObject
        WHERE taskId NOT IN (SELECT id FROM StoredTask WHERE finishedAt IS NULL)`,
    );
  }
}

function now(): number {
  return Math.floor(Date.now() / 1000);
}

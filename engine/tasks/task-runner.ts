import { ServerRefusal } from '../connection/server-refusal';
import { registerTaskClass } from '../database/tables';
import type { Engine } from '../engine';
import { errorKeyOf, KeyedError } from '../error-keys';
import type { TaskError, TaskJSON } from '../model-json';
import { StoredTasks, type StoredTask } from './stored-tasks';
import { workFor } from './task-table';
import type { Lane } from './task-work';

const MINUTE = 60_000;
/** Windows look at finished tasks for a while. All rows are read at each change: few may stay. */
const SECONDS_TO_SHOW_FINISHED = 600;
const LONGEST_END = 60_000;

/**
 * Takes the client's tasks through their life: stored, shown in the database at once, done on the
 * server in their order, reported as finished exactly once. The client waits for every task without
 * limit, so each one has to come to an end.
 */
export class TaskRunner {
  private readonly stored: StoredTasks;
  private readonly lanes = new Map<Lane, Promise<void>>();
  /** Ids of tasks that can still be cancelled. */
  private readonly cancellable = new Map<string, StoredTask>();
  private readonly timer: NodeJS.Timeout;
  /** What must not be cut off. */
  private readonly finishing = new Set<Promise<void>>();
  private ended = false;

  constructor(private readonly engine: Engine) {
    this.stored = new StoredTasks(engine.state);
    this.timer = setInterval(() => this.sweep(), MINUTE);
  }

  /** Goes on with what an earlier engine has left. */
  resume(): void {
    this.sweep();
    for (const stored of this.stored.unfinished()) this.begin(stored);
  }

  queue(task: TaskJSON): void {
    registerTaskClass(task.__cls);
    let notes: unknown;
    try {
      notes = workFor(task).prepare(task, this.engine);
    } catch (error) {
      this.report({ ...task, status: 'complete', error: taskErrorOf(error) });
      return;
    }
    if (this.stored.add(task, notes)) this.begin({ task, notes, hasBegun: false });
  }

  cancel(id: string): void {
    const stored = this.cancellable.get(id);
    if (stored) this.finish(stored, { status: 'cancelled' }, false);
  }

  /** Resolves once nothing is under way that must not be cut off. */
  async end(): Promise<void> {
    this.ended = true;
    clearInterval(this.timer);
    if (this.finishing.size === 0) return;
    const limit = new Promise(resolve => setTimeout(resolve, LONGEST_END));
    await Promise.race([Promise.all(this.finishing), limit]);
  }

  private begin(stored: StoredTask): void {
    const { task, notes, hasBegun } = stored;
    registerTaskClass(task.__cls);
    const work = workFor(task);
    try {
      this.engine.store.change('now', change => {
        work.changeLocally(change, task, notes, this.engine);
        change.save('Task', { ...task, status: 'remote' });
      });
    } catch (error) {
      this.engine.log.write(`${task.__cls} cannot be shown in the database`, error);
      this.finish(stored, { status: 'complete', error: taskErrorOf(error) }, false);
      return;
    }
    if (!hasBegun) this.cancellable.set(task.id, stored);
    const before = this.lanes.get(work.lane) ?? Promise.resolve();
    this.lanes.set(
      work.lane,
      before.then(() => this.changeServer(stored)),
    );
  }

  private async changeServer(stored: StoredTask): Promise<void> {
    const { task, hasBegun } = stored;
    if (this.ended || (!hasBegun && !this.cancellable.delete(task.id))) return;
    this.stored.begin(task.id);
    const work = this.changeServerNow(stored);
    if (workFor(task).hasToFinish) this.finishing.add(work);
    await work;
    this.finishing.delete(work);
  }

  private async changeServerNow(stored: StoredTask): Promise<void> {
    const { task, notes, hasBegun } = stored;
    const work = workFor(task);
    try {
      const result = await work.changeServer(task, notes, this.engine, hasBegun);
      this.finish(stored, { status: 'complete', ...result }, true);
    } catch (error) {
      // What a dying engine could not finish, the next one does.
      if (this.ended && !work.hasToFinish) return;
      this.engine.log.write(`${task.__cls} failed`, error);
      this.finish(stored, { status: 'complete', error: taskErrorOf(error) }, false);
    }
  }

  private finish({ task, notes }: StoredTask, end: Partial<TaskJSON>, isDone: boolean): void {
    this.cancellable.delete(task.id);
    this.stored.finish(task.id);
    this.engine.store.change('now', change => {
      workFor(task).settle?.(change, task, notes, this.engine, isDone);
      change.save('Task', { ...task, ...end });
    });
  }

  private report(task: TaskJSON): void {
    this.engine.store.change('now', change => change.save('Task', task));
  }

  private sweep(): void {
    this.stored.forgetOld();
    const rows = this.engine.store.database.all<{ data: string }>(
      "SELECT data FROM Task WHERE accountId = ? AND status IN ('complete', 'cancelled')",
      this.engine.account.id,
    );
    const limit = Date.now() / 1000 - SECONDS_TO_SHOW_FINISHED;
    const old = rows
      .map(({ data }) => JSON.parse(data) as TaskJSON)
      .filter(({ id }) => (this.stored.finishedAt(id) ?? 0) < limit);
    if (old.length === 0) return;
    this.engine.store.change('now', change => {
      for (const { id, aid, __cls } of old) change.remove('Task', { id, aid, __cls } as TaskJSON);
    });
  }
}

/** `key` is for the client to act on, `debuginfo` a key of its texts or the server's own words. */
function taskErrorOf(error: unknown): TaskError {
  if (error instanceof KeyedError) return { key: error.key, debuginfo: error.message };
  if (error instanceof ServerRefusal) return { key: 'refused', debuginfo: error.response };
  return { key: 'failed', debuginfo: errorKeyOf(error, 'imap') };
}

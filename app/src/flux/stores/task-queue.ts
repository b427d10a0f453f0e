import { asyncScheduler, throttleTime } from 'rxjs';
import { fromQuery } from '../../global/quenby-observables';
import { QuenbyStore } from '../../global/quenby-store';
import { Task } from '../tasks/task';
import { DatabaseStore } from './database-store';

/** The engine writes tasks in bursts, and everybody who shows them draws anew. */
const UPDATE_INTERVAL_MS = 150;

interface Waiter {
  readonly taskId: string;
  resolve(task: Task): void;
}

interface FindOptions {
  readonly includeCompleted?: boolean;
}

/**
 * What the sync engines have to do, and what they have done lately. It queues nothing: actions do
 * that. Its tasks are those of the database, never the objects that were queued.
 */
class TaskQueueStore extends QuenbyStore {
  private running: readonly Task[] = [];
  private finished: readonly Task[] = [];
  private tasksById: ReadonlyMap<string, Task> = new Map();
  private localWaiters: readonly Waiter[] = [];
  private remoteWaiters: readonly Waiter[] = [];

  constructor() {
    super();
    fromQuery(DatabaseStore.findAll(Task))
      .pipe(throttleTime(UPDATE_INTERVAL_MS, asyncScheduler, { leading: true, trailing: true }))
      .subscribe(tasks => this.update(tasks));
    // Not every task gets into the database: a draft whose account has no sync engine waits elsewhere.
    this.listenTo(DatabaseStore, ({ type, objectClass, objects }) => {
      if (type === 'persist' && objectClass === 'Task') this.settleWaiters(objects as Task[]);
    });
  }

  queue(): readonly Task[] {
    return this.running;
  }

  completed(): readonly Task[] {
    return this.finished;
  }

  allTasks(): Task[] {
    return [...this.running, ...this.finished];
  }

  /**
   * The tasks of exactly this class, not of its subclasses.
   *
   * @param matching members that they must have, or a test
   */
  findTasks<T extends Task = Task>(
    typeOrClass: string | (abstract new (data?: object) => T),
    matching: Readonly<Record<string, unknown>> | ((task: T) => boolean) = {},
    { includeCompleted = false }: FindOptions = {},
  ): T[] {
    const name = typeof typeOrClass === 'string' ? typeOrClass : typeOrClass.name;
    const isMatch =
      typeof matching === 'function' ? matching : (task: T) => hasMembers(task, matching);
    const pool = includeCompleted ? this.allTasks() : this.running;
    return pool.filter((task): task is T => task.ctor.name === name && isMatch(task as T));
  }

  /** Resolves when the local database shows what the task does. Never fails, but may never end. */
  waitForPerformLocal(task: Pick<Task, 'id'>): Promise<Task> {
    const known = this.tasksById.get(task.id);
    if (known?.hasRunLocally()) return Promise.resolve(known);
    return new Promise(resolve => {
      this.localWaiters = [...this.localWaiters, { taskId: task.id, resolve }];
    });
  }

  /** Resolves when the task is over, also when it was cancelled or has failed. */
  waitForPerformRemote(task: Pick<Task, 'id'>): Promise<Task> {
    const known = this.tasksById.get(task.id);
    if (known?.isFinished()) return Promise.resolve(known);
    return new Promise(resolve => {
      this.remoteWaiters = [...this.remoteWaiters, { taskId: task.id, resolve }];
    });
  }

  private update(tasks: readonly Task[]): void {
    this.running = tasks.filter(task => !task.isFinished());
    this.finished = tasks.filter(task => task.isFinished());
    this.tasksById = new Map(tasks.map(byId));
    this.settleWaiters(tasks);
    this.trigger();
  }

  private settleWaiters(tasks: readonly Task[]): void {
    const performed = new Map(tasks.filter(task => task.hasRunLocally()).map(byId));
    const finished = new Map(tasks.filter(task => task.isFinished()).map(byId));
    this.localWaiters = withoutSettled(this.localWaiters, performed);
    this.remoteWaiters = withoutSettled(this.remoteWaiters, finished);
  }
}

export const TaskQueue = new TaskQueueStore();

const byId = (task: Task) => [task.id, task] as const;

/** Gives the waiters whose task has got that far what they wait for, and returns the others. */
function withoutSettled(
  waiters: readonly Waiter[],
  reached: ReadonlyMap<string, Task>,
): readonly Waiter[] {
  return waiters.filter(({ taskId, resolve }) => {
    const task = reached.get(taskId);
    if (task) resolve(task);
    return !task;
  });
}

function hasMembers(task: Task, members: Readonly<Record<string, unknown>>): boolean {
  return Object.entries(members).every(
    ([key, value]) => key in task && task[key as keyof Task] === value,
  );
}

import { QuenbyStore } from '../../global/quenby-store';
import { isBrowser } from '../../platform/current-platform';
import { Actions } from '../actions';
import { SEND_LATER, isDue, isHeld } from '../models/send-schedule';
import { descriptionOf } from '../tasks/description-of-tasks';
import { DestroyDraftTask } from '../tasks/destroy-draft-task';
import { SyncbackMetadataTask } from '../tasks/syncback-metadata-task';
import type { Task } from '../tasks/task';
import { AccountStore } from './account-store';
import type { DatabaseChangeRecord } from './database-change-record';
import { DatabaseStore } from './database-store';
import { isStillHeld } from './drafts/departures';

/** A program that runs for months would keep every draft that was ever thrown away. */
const MOST_STEPS = 500;

/** Tasks that were queued together, and that are undone and redone together. */
export interface UndoBlock {
  readonly tasks: readonly Task[];
  readonly description: string;
  /** Whether the task is one of these, as they were queued last. */
  has(taskId: string): boolean;
  do(): void;
  undo(): void;
  redo(): void;
}

/**
 * What the person has done and can take back. Nothing is rolled back here: other tasks turn the
 * change around, and their effect comes from the sync engine like any other.
 */
class UndoRedoStoreClass extends QuenbyStore {
  private readonly undoStack: UndoBlock[] = [];
  private readonly redoStack: UndoBlock[] = [];
  private mostRecent: UndoBlock | null = null;
  /** What the sync engines have got last: a block that is done again has other tasks than at first. */
  private lastQueued: readonly Task[] = [];
  private isQueueing = false;

  constructor() {
    super();
    this.listenTo(Actions.queueTask, this.record);
    this.listenTo(Actions.queueTasks, this.record);
    this.listenTo(Actions.queueUndoOnlyTask, task => this.add([task]));
    this.listenTo(DatabaseStore, this.forgetFailed);
  }

  undo(): void {
    const block = this.undoStack.pop();
    if (!block) return;
    // It would look like a draft again, and arrive all the same.
    if (!block.tasks.some(hasLeft)) block.undo();
    this.mostRecent = null;
    if (!block.tasks.some(happensOnce)) this.redoStack.push(block);
    this.trigger();
  }

  redo(): void {
    const block = this.redoStack.pop();
    if (!block) return;
    block.redo();
    this.mostRecent = block;
    this.undoStack.push(block);
    this.trigger();
  }

  /** The block that the person has just done; null after an undo, or when it has failed. */
  getMostRecent(): UndoBlock | null {
    return this.mostRecent;
  }

  print(): void {
    console.log('Undo stack', this.undoStack);
    console.log('Redo stack', this.redoStack);
  }

  private record(taskOrTasks: Task | readonly Task[]): void {
    if (this.isQueueing) return;
    const tasks = ([taskOrTasks].flat() as Task[]).filter(
      ({ accountId }) => !AccountStore.isOutOfService(accountId),
    );
    this.add(tasks);
  }

  private add(tasks: readonly Task[]): void {
    // Another window's undo gets here as well. Offering to undo it could send a recalled message.
    if (tasks.some(({ isUndo }) => isUndo)) return this.forgetUndone(tasks);
    if (tasks.length === 0 || tasks.some(task => !task.canBeUndone)) return;
    this.redoStack.length = 0;
    this.lastQueued = tasks;
    this.mostRecent = this.blockOf(tasks);
    this.undoStack.push(this.mostRecent);
    if (this.undoStack.length > MOST_STEPS) this.undoStack.shift();
    this.trigger();
  }

  /** Each window keeps what all have done: what one of them has taken back is no step any more. */
  private forgetUndone(undos: readonly Task[]): void {
    const index = this.undoStack.findLastIndex(block =>
      undos.some(({ undoneTaskId }) => undoneTaskId && block.has(undoneTaskId)),
    );
    if (index === -1) return;
    const [undone] = this.undoStack.splice(index, 1);
    if (this.mostRecent !== undone) return;
    this.mostRecent = null;
    this.trigger();
  }

  /** It would be said to be done beside the notice that it was not. Parts of it may be: these can be taken back. */
  private forgetFailed({ type, objectClass, objects }: DatabaseChangeRecord): void {
    if (!this.mostRecent || type !== 'persist' || objectClass !== 'Task') return;
    const failed = (objects as readonly Task[]).filter(({ error }) => error).map(({ id }) => id);
    if (!this.lastQueued.some(({ id }) => failed.includes(id))) return;
    this.mostRecent = null;
    this.trigger();
  }

  private blockOf(tasks: readonly Task[]): UndoBlock {
    // As they were queued last: done again, they have other ids.
    let done = tasks;
    return {
      tasks,
      description: descriptionOf(tasks),
      has: taskId => done.some(({ id }) => id === taskId),
      do() {},
      undo: () => this.queue(tasks.map((task, index) => undoOf(task, done[index]!.id))),
      redo: () => {
        done = tasks.map(task => task.createIdenticalTask());
        this.queue(done);
      },
    };
  }

  private queue(tasks: readonly Task[]): void {
    this.lastQueued = tasks;
    this.isQueueing = true;
    try {
      Actions.queueTasks(tasks);
    } finally {
      this.isQueueing = false;
    }
  }
}

export const UndoRedoStore = new UndoRedoStoreClass();

/** After the few seconds in which the person can take it back. */
function sendsMessage(task: Task): task is SyncbackMetadataTask {
  return task instanceof SyncbackMetadataTask && task.pluginId === SEND_LATER && isHeld(task.value);
}

/** A message would leave at once, since its moment has passed, and a draft has another Message-ID by now. */
function happensOnce(task: Task): boolean {
  return sendsMessage(task) || task instanceof DestroyDraftTask;
}

function hasLeft(task: Task): boolean {
  if (!sendsMessage(task) || !isDue(task.value)) return false;
  // The main window of the desktop sends it itself, and on a busy computer some time after its moment.
  const isSentHere = AppEnv.isMainWindow() && !isBrowser();
  return !isSentHere || !isStillHeld(task.modelHeaderMessageId ?? '');
}

function undoOf(task: Task, undoneTaskId: string): Task {
  const undo = task.createUndoTask();
  undo.isUndo = true;
  undo.undoneTaskId = undoneTaskId;
  return undo;
}

import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Model, type ModelClass } from '../models/model';
import { generateTempId } from '../models/utils/temporary-ids';

export type TaskStatus = 'local' | 'remote' | 'complete' | 'cancelled';

/** Why the sync engine could not do it. */
export interface TaskError {
  /** A reason such as "no-sent-folder", for programs. */
  readonly key: string;
  readonly debuginfo?: string;
}

const attributes = {
  ...Model.attributes,
  status: Attributes.String({ modelKey: 'status', queryable: true }),
  /** The gesture that led to it, such as "Toolbar Button: Thread List". */
  source: Attributes.String({ modelKey: 'source' }),
  error: Attributes.Obj<TaskError | null | undefined>({ modelKey: 'error' }),
  /** Takes another task back. No window offers to undo it: that could send a recalled message. */
  isUndo: Attributes.Boolean({ modelKey: 'isUndo' }),
  /** Of an undo: others may have changed the same mail in the same way since. */
  undoneTaskId: Attributes.String({ modelKey: 'undoneTaskId' }),
};

export interface Task extends MembersOf<typeof attributes> {
  /** Only a task that holds true here can be undone. */
  canBeUndone: boolean;
}

/**
 * A change that the sync engine shall make: the client never changes mail itself. Its JSON form goes
 * to the engine, and comes back in every state that the task reaches. So `onSuccess` and `onError`
 * run on another object than the one that was queued, and know only what is in the JSON.
 */
export class Task extends Model {
  static override attributes = attributes;
  /** All tasks lie in one table. */
  static readonly SubclassesUseModelTable: ModelClass = Task;

  static readonly Status = {
    /** The engine has not done anything yet. */
    Local: 'local',
    /** The local database shows the change, the server does not. */
    Remote: 'remote',
    /** Over, well or with an `error`. */
    Complete: 'complete',
    Cancelled: 'cancelled',
  } as const satisfies Record<string, TaskStatus>;

  constructor(data?: object) {
    super(data);
    this.status ||= Task.Status.Local;
    this.id ||= generateTempId();
  }

  hasRunLocally(): boolean {
    return this.status !== Task.Status.Local;
  }

  isFinished(): boolean {
    return this.status === Task.Status.Complete || this.status === Task.Status.Cancelled;
  }

  /** The last chance to refuse: what it throws reaches whoever queues the task. */
  willBeQueued(): void {}

  createUndoTask(): Task {
    throw new Error('Unimplemented');
  }

  /** The same change once more, as a task of its own. */
  createIdenticalTask(): this {
    const { id: _id, status: _status, v: _version, error: _error, ...payload } = this.toJSON();
    return new this.ctor(payload);
  }

  /** What is going on, for the list of activities: "Sending message". */
  label(): string | null {
    return null;
  }

  /** What has been done, for whoever may want to undo it: "Moved to Archive". */
  description(): string | null {
    return null;
  }

  numberOfImpactedItems(): number {
    return 1;
  }

  onSuccess(): void {}

  onError(_error: TaskError): void {}
}

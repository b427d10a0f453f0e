import type { Engine } from '../engine';
import type { LocalMail } from '../local-mail';
import type { MailChange } from '../mail/mail-change';
import type { TaskJSON } from '../model-json';

/** Tasks of one lane reach the server in their order; lanes do not wait for each other. */
export type Lane =
  'mail' | 'drafts' | 'folders' | 'exports' | 'sources' | 'metadata' | 'calendar' | 'contacts';

/** Why a task that had begun to wait for something was stopped before it changed anything. */
export class CalledOff extends Error {
  constructor(readonly by: 'client' | 'end of the engine') {
    super(`Called off by the ${by}`);
  }
}

/**
 * How the tasks of one class are done. Every half may run again after a crash, with the same notes,
 * and has to come to the same result.
 */
export interface TaskWork<Task extends TaskJSON = TaskJSON, Notes = unknown> {
  readonly lane: Lane;

  /** Other lanes whose tasks up to now have to be over first. */
  readonly after?: readonly Lane[];

  /**
   * What the task is about. Tasks about the same thing always wait for each other, also when one has
   * given way to those behind it.
   */
  about?(task: Task, notes: Notes): string;

  /** The server's half must not be cut off by the end of the client: a delivery, once begun. */
  readonly hasToFinish?: boolean;

  /**
   * Looks, before anything is changed, at what the task is about. The notes are kept outside the
   * database: with them the server's half can be done even when the database is gone, and a refusal
   * or the person's undo can be put right.
   */
  prepare(task: Task, engine: Engine): Notes;

  /** Ids of the objects that the task changes, for whoever asks whether one is still going to be changed. */
  changedObjects?(notes: Notes): readonly string[];

  /**
   * Brings notes of a former version up to date. A task may have waited for the server while the person
   * has updated the program.
   */
  completeNotes?(notes: Partial<Notes> | null, task: Task, engine: Engine): Notes;

  /**
   * What the row keeps of the task, when that is not all of it. Every window reads all rows at each
   * change, and a text in them would cost dearly.
   */
  shown?(task: Task): TaskJSON;

  /**
   * The database shows the effect, in the transaction that also writes the task's row. Without a
   * server's half the task is over with that, and what this returns is what the client finds on it.
   */
  changeLocally(
    change: MailChange,
    task: Task,
    notes: Notes,
    engine: Engine,
  ): Partial<TaskJSON> | void;

  /**
   * Brings the server to the same state. `isRepeat`: an earlier try was cut off, and may have done
   * part of it or all. Returns what the client is to find on the finished task. Work that can wait
   * long stops when `callOff` is aborted, by throwing its reason, and calls `giveWay` to let the tasks
   * behind it go on.
   */
  changeServer?(
    task: Task,
    notes: Notes,
    engine: Engine,
    isRepeat: boolean,
    callOff: AbortSignal,
    giveWay: () => void,
  ): Promise<Partial<TaskJSON> | void>;

  /**
   * The account's mail is about to be read anew, and its waiting tasks are dropped. What no server
   * holds has to go to the state file in another form.
   */
  beforeReset?(task: Task, notes: Notes, mail: LocalMail): void;

  /**
   * The end, whichever, in the transaction that writes the finished task: from now on the database has
   * to show the server's truth. `end` is what its row says of it.
   */
  settle?(
    change: MailChange,
    task: Task,
    notes: Notes,
    engine: Engine,
    end: Partial<TaskJSON>,
  ): void;

  /**
   * What has to be done as well once this task has succeeded, and not before. It is certain to be: from then on
   * these are tasks of their own.
   */
  following?(task: Task, notes: Notes): readonly TaskJSON[];

  /** Rows of finished tasks are removed after a while, but not as long as this holds. */
  isRowNeeded?(task: Task): boolean;
}

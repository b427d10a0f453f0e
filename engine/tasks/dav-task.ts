import { davObject, shownText } from '../dav/dav-objects';
import { type ObjectChange, settleChange, showChange } from '../dav/object-changes';
import { LOGIN_REFUSED, upload } from '../dav/upload';
import type { Engine } from '../engine';
import type { MailChange } from '../mail/mail-change';
import type { TaskJSON } from '../model-json';
import { isTakenBack } from './change-news';
import { holdLetters } from './held-letters';
import type { Lane, TaskWork } from './task-work';

interface Further<Task extends TaskJSON> extends Pick<
  TaskWork<Task, readonly ObjectChange[]>,
  'about' | 'shown' | 'following'
> {
  /** For what no server knows of. */
  readonly alsoLocally?: (
    change: MailChange,
    task: Task,
    engine: Engine,
    notes: readonly ObjectChange[],
  ) => void;
}

/**
 * The life of a task that changes events, to-dos, contacts or groups: shown at once, and brought to the
 * server when that can be reached.
 */
export function davTask<Task extends TaskJSON>(
  lane: Extract<Lane, 'calendar' | 'contacts'>,
  changes: (task: Task, engine: Engine) => readonly ObjectChange[],
  { alsoLocally, ...further }: Further<Task> = {},
): TaskWork<Task, readonly ObjectChange[]> {
  return {
    lane,
    prepare: changes,
    changedObjects: notes => notes.map(({ id }) => id),
    ...further,

    changeLocally(change, task, notes, engine) {
      alsoLocally?.(change, task, engine, notes);
      for (const wanted of notes) showChange(change, engine, wanted);
    },

    async changeServer(task, notes, engine, _isRepeat, callOff, giveWay) {
      // Else the next change of the same thing could reach the server first.
      const onAway = further.about && giveWay;
      // Servers that write to guests would tell them of the change, and then of its undo.
      const isOver = () => further.following !== undefined && isTakenBack(engine, task.id);
      const failures: unknown[] = [];
      for (const wanted of notes) {
        // To delete thousands takes minutes, in which the person's telephone would lose those who are back.
        if (lane === 'contacts' && isBack(engine, wanted)) continue;
        await upload(engine, wanted, callOff, { isOver, onAway }).catch((error: unknown) => {
          if (callOff.aborted) throw error;
          failures.push(error);
        });
      }
      if (failures.length > 0) throw failures[0];
    },

    settle(change, task, notes, engine, { error }) {
      // The person may have a new password. What they have changed stays, and is sent at the next start.
      if (error?.key === LOGIN_REFUSED) {
        const letters = further.following?.(task, notes) ?? [];
        const undone = task.undoneTaskId as string | undefined;
        for (const { id } of notes) holdLetters(engine.state, id, letters, undone);
        return;
      }
      for (const wanted of notes) settleChange(change, engine, task, wanted);
    },
  };
}

/** Whether the person has taken a deletion back that has not reached the server. */
function isBack({ store }: Engine, { id, text }: ObjectChange): boolean {
  const object = text === null ? davObject(store, id) : undefined;
  return object !== undefined && shownText(store, object) !== undefined;
}

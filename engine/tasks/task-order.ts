import type { TaskJSON } from '../model-json';
import { workFor } from './task-table';
import type { Lane } from './task-work';

/** Has the server's halves of tasks wait for each other, as their `TaskWork` says. */
export class TaskOrder {
  /** Until the last task of the lane is over or has given way. */
  private readonly lanes = new Map<Lane, Promise<void>>();
  /** The last task about each thing. */
  private readonly subjects = new Map<string, { readonly end: Promise<void>; isOver: boolean }>();

  /** `work` never fails. It is given what lets the tasks behind it go on before it is over. */
  add(task: TaskJSON, notes: unknown, work: (giveWay: () => void) => Promise<void>): void {
    const { lane, after = [], about } = workFor(task);
    const subject = about?.(task, notes) ?? task.id;
    const turnOfLane = Promise.all([lane, ...after].map(other => this.lanes.get(other)));
    const former = this.subjects.get(subject);
    const turn = new Promise<void>(giveWay => {
      // That one has given way, and may still wait for long. This one has to wait for it, the others need not.
      void turnOfLane.then(() => former && !former.isOver && giveWay());
      const end = Promise.all([turnOfLane, former?.end])
        .then(() => work(giveWay))
        .then(() => {
          own.isOver = true;
          if (this.subjects.get(subject) === own) this.subjects.delete(subject);
          giveWay();
        });
      const own = { end, isOver: false };
      this.subjects.set(subject, own);
    });
    this.lanes.set(lane, turn);
  }
}

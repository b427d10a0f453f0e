import type { TaskJSON } from '../model-json';
import { workFor } from './task-table';
import type { Lane } from './task-work';

/** Has the server's halves of tasks wait for each other, as their `TaskWork` says. */
export class TaskOrder {
  /** Until the last task of the lane is over or has given way. */
  private readonly lanes = new Map<Lane, Promise<void>>();
  /** Until the last task about the same thing is over. */
  private readonly subjects = new Map<string, Promise<void>>();

  /** `work` never fails. It is given what lets the tasks behind it go on before it is over. */
  add(task: TaskJSON, work: (giveWay: () => void) => Promise<void>): void {
    const { lane, after = [], about } = workFor(task);
    const subject = about?.(task) ?? task.id;
    const before = Promise.all([
      ...[lane, ...after].map(other => this.lanes.get(other)),
      this.subjects.get(subject),
    ]);
    const turn = new Promise<void>(giveWay => {
      const end = before
        .then(() => work(giveWay))
        .then(() => {
          if (this.subjects.get(subject) === end) this.subjects.delete(subject);
          giveWay();
        });
      this.subjects.set(subject, end);
    });
    this.lanes.set(lane, turn);
  }
}

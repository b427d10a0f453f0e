import { QuenbyStore } from '../global/quenby-store';
import { Actions } from '../flux/actions';
import type { Event } from '../flux/models/event';
import { TaskQueue } from '../flux/stores/task-queue';
import { SyncbackEventTask } from '../flux/tasks/syncback-event-task';
import type { Task } from '../flux/tasks/task';

/** By then an engine that is there has taken the change in. Else the old event shows again. */
const LONGEST_WAIT_MS = 5000;

/**
 * Events that were changed here, undone changes included, until the sync engine shows them so. What
 * somebody drags stays where it was dropped, and a second change begins with what the first has made.
 */
class ChangingEventsStore extends QuenbyStore {
  private readonly tasks = new Map<string, SyncbackEventTask>();

  constructor() {
    super();
    this.listenTo(Actions.queueTask, task => this.follow([task]));
    this.listenTo(Actions.queueTasks, tasks => this.follow(tasks));
  }

  /** The stored event, or the same with all that was changed. */
  latest(stored: Event): Event {
    const task = this.tasks.get(stored.id);
    if (!task) return stored;
    const { ics, recurrenceStart, recurrenceEnd } = task.event;
    return Object.assign(stored.clone(), { ics, recurrenceStart, recurrenceEnd });
  }

  private follow(tasks: readonly Task[]) {
    const changes = tasks.filter(
      (task): task is SyncbackEventTask =>
        task instanceof SyncbackEventTask && Boolean(task.event.id),
    );
    if (changes.length === 0) return;
    for (const task of changes) {
      this.tasks.set(task.event.id, task);
      const end = () => this.forget(task);
      void TaskQueue.waitForPerformLocal(task).then(end);
      setTimeout(end, LONGEST_WAIT_MS);
    }
    this.trigger();
  }

  private forget(task: SyncbackEventTask) {
    if (this.tasks.get(task.event.id) !== task) return;
    this.tasks.delete(task.event.id);
    this.trigger();
  }
}

export const ChangingEvents = new ChangingEventsStore();

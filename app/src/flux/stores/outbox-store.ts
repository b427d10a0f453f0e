import { QuenbyStore } from '../../global/quenby-store';
import { SendDraftTask } from '../tasks/send-draft-task';
import { SyncbackDraftTask } from '../tasks/syncback-draft-task';
import { TaskQueue } from './task-queue';

/** Something that a sync engine still has to do with a draft. */
export type DraftTask = SendDraftTask | SyncbackDraftTask;

/** The drafts that are being sent or saved. */
class OutboxStoreClass extends QuenbyStore {
  private tasks: readonly DraftTask[] = [];

  constructor() {
    super();
    this.listenTo(TaskQueue, this.update);
    this.update();
  }

  itemsForAccount(accountId: string): readonly DraftTask[] {
    return this.tasks.filter(task => task.accountId === accountId);
  }

  private update(): void {
    const tasks = TaskQueue.queue().filter(
      task => task instanceof SendDraftTask || task instanceof SyncbackDraftTask,
    );
    if (this.tasks.length === 0 && tasks.length === 0) return;
    this.tasks = tasks;
    this.trigger();
  }
}

export const OutboxStore = new OutboxStoreClass();

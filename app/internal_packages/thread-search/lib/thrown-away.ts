import {
  Actions,
  CategoryStore,
  ChangeFolderTask,
  DatabaseStore,
  Thread,
  type Task,
} from 'quenby-exports';

export const THROWN_AWAY_ROLES = ['trash', 'spam'];

/**
 * Knows what the person throws away while they look at a search. Their own answers stay in the folder
 * for sent mail, by which the conversation would go on being found as if nothing had happened.
 */
export class ThrownAway {
  private readonly threadIds = new Set<string>();
  private readonly stopListening = [
    Actions.queueTasks.listen(tasks => tasks.forEach(this.follow)),
    Actions.queueTask.listen(task => this.follow(task)),
  ];

  /** Leaves out what still lies there: it may have been taken back. */
  async leftOutOf(found: readonly string[]): Promise<readonly string[]> {
    const id = found.filter(one => this.threadIds.has(one));
    if (id.length === 0) return found;
    const folders = CategoryStore.categories().filter(({ role }) =>
      THROWN_AWAY_ROLES.includes(role),
    );
    const gone: readonly string[] = await DatabaseStore.findAll<Thread>(Thread, { id })
      .where(Thread.attributes.categories.containsAny(folders.map(folder => folder.id)))
      .idsOnly();
    return found.filter(one => !gone.includes(one));
  }

  end(): void {
    for (const stop of this.stopListening) stop();
  }

  private readonly follow = (task: Task) => {
    if (!(task instanceof ChangeFolderTask) || !THROWN_AWAY_ROLES.includes(task.folder?.role ?? ''))
      return;
    for (const id of task.threadIds) this.threadIds.add(id);
  };
}

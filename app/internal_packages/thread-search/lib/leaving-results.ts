import {
  AccountStore,
  Actions,
  ChangeFolderTask,
  ChangeLabelsTask,
  type SearchQueryAST,
  type Task,
  type Thread,
} from 'quenby-exports';
import { leavesOut, type Place } from './places-searched';
import { THROWN_AWAY_ROLES } from './thrown-away';

/** By then the search itself knows, or the task has failed. */
const LONGEST_MS = 10_000;
/** What mail of an account with labels is in without any of them. */
const NOWHERE: Place = { displayName: '' };

/**
 * Knows which results a task takes away. They go at once: the sync engine needs a moment, and the search
 * finds them for some seconds more.
 */
export class LeavingResults {
  private readonly since = new Map<string, number>();
  private readonly stopListening = [
    Actions.queueTasks.listen(tasks => this.follow(tasks)),
    Actions.queueTask.listen(task => this.follow([task])),
  ];

  /** @param onLeave gets the conversations, found or not */
  constructor(
    private readonly tree: SearchQueryAST.QueryExpression,
    private readonly includesTrashAndSpam: boolean,
    private readonly onLeave: (threadIds: readonly string[]) => void,
  ) {}

  leftOutOf(ids: readonly string[]): readonly string[] {
    for (const [id, since] of this.since) {
      if (performance.now() - since > LONGEST_MS) this.since.delete(id);
    }
    return this.since.size > 0 ? ids.filter(id => !this.since.has(id)) : ids;
  }

  /** Told of changed ones: what lies where the search looks has not gone after all, or has come back. */
  hasBroughtBack(threads: readonly Thread[]): boolean {
    const back = threads.filter(
      ({ id, folders = [], labels = [] }) =>
        this.since.has(id) && !this.isGone([...folders, ...labels]),
    );
    for (const { id } of back) this.since.delete(id);
    return back.length > 0;
  }

  end(): void {
    for (const stop of this.stopListening) stop();
  }

  private follow(tasks: readonly Task[]): void {
    const leaving = tasks
      .filter(task => !AccountStore.isOutOfService(task.accountId))
      .flatMap(task => this.leavingWith(task));
    if (leaving.length === 0) return;
    for (const id of leaving) this.since.set(id, performance.now());
    this.onLeave(leaving);
  }

  private leavingWith(task: Task): readonly string[] {
    const isFound = (place: Place) => !leavesOut(this.tree, place);
    if (task instanceof ChangeFolderTask && !task.isUndo && task.folder) {
      const { folder, previousFolder, threadIds } = task;
      const wasFound = this.isThrownAway(folder) || (previousFolder && isFound(previousFolder));
      return wasFound && this.isGone([folder]) ? threadIds : [];
    }
    if (task instanceof ChangeLabelsTask && !task.isUndo) {
      const { labelsToAdd, labelsToRemove, threadIds } = task;
      return labelsToRemove.some(isFound) && this.isGone([...labelsToAdd, NOWHERE])
        ? threadIds
        : [];
    }
    return [];
  }

  private isGone(places: readonly Place[]): boolean {
    return (
      places.some(place => this.isThrownAway(place)) ||
      places.every(place => leavesOut(this.tree, place))
    );
  }

  private isThrownAway({ role }: Place): boolean {
    return !this.includesTrashAndSpam && THROWN_AWAY_ROLES.includes(role ?? '');
  }
}

import { ChangeMailTask } from './change-mail-task';
import type { Task } from './task';

/**
 * What has been done, for whoever may want to undo it. A change of conversations takes one task for
 * each of their accounts: that is said once, and not "Moved to Archive, Moved to Archive".
 */
export function descriptionOf(tasks: readonly Task[]): string {
  const changes = new Map<string, Task>();
  for (const task of tasks) {
    if (!(task instanceof ChangeMailTask) || task.threadIds.length === 0) {
      changes.set(task.id, task);
      continue;
    }
    const change = `${task.ctor.name} ${withThreads(task, ['any']).description()}`;
    const alike = changes.get(change) as ChangeMailTask | undefined;
    // One conversation can leave two folders at once.
    const threadIds = [...new Set([...(alike?.threadIds ?? []), ...task.threadIds])];
    changes.set(change, alike ? withThreads(task, threadIds) : task);
  }
  return [...changes.values()].map(task => task.description()).join(', ');
}

function withThreads(task: ChangeMailTask, threadIds: string[]): ChangeMailTask {
  return Object.assign(task.createIdenticalTask(), { threadIds });
}

import { Label } from '../flux/models/label';
import type { Thread } from '../flux/models/thread';
import { AccountStore } from '../flux/stores/account-store';
import { CategoryStore } from '../flux/stores/category-store';
import { areOnlyHidden } from '../flux/stores/shown-messages';
import { ChangeLabelsTask } from '../flux/tasks/change-labels-task';
import type { Task } from '../flux/tasks/task';
import * as TaskFactory from '../flux/tasks/task-factory';
import type { MailboxPerspective } from '../mailbox-perspective';
import { categoryOf } from './moving-threads';

/** Archives or trashes, as the person prefers it. Nothing leaves spam and trash this way. */
export function tasksForRemovingFrom(
  perspective: MailboxPerspective,
  threads: readonly Thread[],
  source: string,
): Task[] {
  const from = perspective;
  if (perspective.isArchive()) return TaskFactory.tasksForMovingToTrash({ threads, source, from });
  if (areOnlyHidden(perspective.categories())) return [];

  return TaskFactory.tasksForThreadsByAccountId<Task>(threads, (own, accountId) => {
    const destination = AccountStore.accountForId(accountId)?.preferredRemovalDestination();
    if (!destination) return null;
    const category = categoryOf(perspective, accountId);
    if (!(category instanceof Label) || destination.role === 'trash') {
      return TaskFactory.tasksForMovingTo(destination, { threads: own, source, from });
    }
    const inbox = CategoryStore.getInboxCategory(accountId);
    const labelsToRemove = [category, ...(inbox && inbox.id !== category.id ? [inbox] : [])];
    return new ChangeLabelsTask({ threads: own, source, labelsToAdd: [], labelsToRemove });
  });
}

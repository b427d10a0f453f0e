import { Category } from '../flux/models/category';
import { Folder } from '../flux/models/folder';
import { Label } from '../flux/models/label';
import type { Thread } from '../flux/models/thread';
import { CategoryStore } from '../flux/stores/category-store';
import { ChangeLabelsTask } from '../flux/tasks/change-labels-task';
import type { Task } from '../flux/tasks/task';
import { tasksForMovingTo } from '../flux/tasks/task-factory';
import type { MailboxPerspective } from '../mailbox-perspective';

/** All of one account. */
interface Dropped {
  readonly threads: readonly Thread[];
  readonly accountId: string;
}

/**
 * What a drop on another list means. Conversations lie in one folder and carry any number of labels:
 * folders are exchanged, labels are put on and, when the person comes from one, taken off.
 */
export function tasksForMovingBetween(
  from: MailboxPerspective,
  to: MailboxPerspective,
  { threads, accountId }: Dropped,
): Task[] {
  const target = categoryOf(to, accountId);
  const inView = from.categoriesInView();
  // A search can look in several.
  const [first, ...others] = inView.filter(category => category.accountId === accountId);
  const origin = others.length === 0 ? first : undefined;
  // What was sent stays sent.
  if (Category.LockedRoles.has(Category.categoriesSharedRole(inView) ?? '')) return [];
  if (!target || origin?.id === target.id) return [];

  const mail = { threads, source: 'Dragged into list' };
  const labels = (labelsToAdd: readonly Category[], labelsToRemove: readonly Category[]) =>
    new ChangeLabelsTask({ ...mail, labelsToAdd, labelsToRemove });
  const takenOff = origin instanceof Label ? [origin] : [];

  if (target.role === 'all' && takenOff.length > 0) return [labels([], takenOff)];
  if (target instanceof Folder) return tasksForMovingTo(target, { ...mail, from });
  if (!(origin instanceof Folder)) return [labels([target], takenOff)];
  // Such as from spam: there a label would not bring it back into sight.
  const folder = CategoryStore.getCategoryByRole(accountId, 'all');
  return folder ? [...tasksForMovingTo(folder, { ...mail, from }), labels([target], [])] : [];
}

export function categoryOf(
  perspective: MailboxPerspective,
  accountId: string,
): Category | undefined {
  return perspective.categories().find(category => category.accountId === accountId);
}

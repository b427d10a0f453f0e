import type { MouseEvent } from 'react';
import { Actions } from '../flux/actions';
import type { Category } from '../flux/models/category';
import type { Thread } from '../flux/models/thread';
import { CategoryStore } from '../flux/stores/category-store';
import { FocusedPerspectiveStore } from '../flux/stores/focused-perspective-store';
import { ChangeLabelsTask } from '../flux/tasks/change-labels-task';
import { localized } from '../intl';
import { useStores } from './use-stores';

export interface MailImportantIconProps {
  readonly thread: Thread;
  /** Keeps its place in rows of accounts that know no importance, beside others that do. */
  readonly showIfAvailableForAnyAccount?: boolean;
}

/** Marks a conversation as important, where its account has a label for that. */
export function MailImportantIcon({
  thread,
  showIfAvailableForAnyAccount,
}: MailImportantIconProps) {
  const { isVisible, categoryId, isActive } = useStores(
    // The category store also follows the setting that hides the mark.
    [FocusedPerspectiveStore, CategoryStore],
    () => {
      const category = importantCategory(thread.accountId);
      const isVisible = showIfAvailableForAnyAccount
        ? FocusedPerspectiveStore.current().accountIds.some(importantCategory)
        : category !== null;
      return { isVisible, categoryId: category?.id, isActive: isImportant(thread, category) };
    },
  );
  if (!isVisible) return null;

  const title = !categoryId
    ? localized('No important folder / label')
    : isActive
      ? localized('Mark as Not Important')
      : localized('Mark as Important');
  const classes = ['mail-important-icon', categoryId && 'enabled', isActive && 'active'];
  const toggle = (event: MouseEvent) => {
    event.stopPropagation();
    toggleImportance(thread);
  };
  return <div className={classes.filter(Boolean).join(' ')} title={title} onClick={toggle} />;
}
MailImportantIcon.displayName = 'MailImportantIcon';

const importantCategory = (accountId: string) => CategoryStore.getImportantLabel(accountId);

const isImportant = (thread: Thread, category: Category | null) =>
  category !== null && thread.labels.some(({ id }) => id === category.id);

function toggleImportance(thread: Thread): void {
  const category = importantCategory(thread.accountId);
  if (!category) return;
  const [labelsToAdd, labelsToRemove] = isImportant(thread, category)
    ? [[], [category]]
    : [[category], []];
  Actions.queueTask(
    new ChangeLabelsTask({
      source: 'Important Icon',
      threads: [thread],
      labelsToAdd,
      labelsToRemove,
    }),
  );
}

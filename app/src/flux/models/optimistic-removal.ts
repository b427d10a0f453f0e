/**
 * Which threads a queued task takes out of a list. They leave it at once: the sync engine needs a
 * moment, and a click should not.
 */
import type { Matcher } from '../attributes/matcher';
import { idOf } from '../attributes/comparisons';
import type { Model } from './model';
import type { ModelQuery } from './query';

interface Category {
  readonly id: string;
}

/** The members of the tasks that move threads. */
interface MovingTask {
  readonly isUndo?: boolean;
  readonly threadIds?: readonly string[];
  readonly folder?: Category | null;
  readonly previousFolder?: Category | null;
  readonly labelsToAdd?: readonly (Category | null)[];
  readonly labelsToRemove?: readonly (Category | null)[];
}

export function threadIdsLeavingList(
  task: Model,
  query: ModelQuery<any, any> | null,
): readonly string[] {
  const { isUndo, threadIds = [], ...change } = task as MovingTask;
  if (isUndo || threadIds.length === 0 || query?.objectClass() !== 'Thread') return [];
  const isShown = (category: Category | null | undefined) => showsCategory(query, category?.id);

  switch (task.ctor.name) {
    case 'ChangeFolderTask':
      return isShown(change.previousFolder) && !isShown(change.folder) ? threadIds : [];
    case 'ChangeLabelsTask':
      return change.labelsToRemove?.some(isShown) && !change.labelsToAdd?.some(isShown)
        ? threadIds
        : [];
    default:
      return [];
  }
}

const CATEGORY_KEYS = ['categories', 'folders', 'labels'];

function showsCategory(query: ModelQuery<any, any>, id: string | undefined): boolean {
  if (!id) return false;
  return query.matchersFlattened().some((matcher: Matcher) => {
    if (!CATEGORY_KEYS.includes(matcher.attribute()?.modelKey ?? '')) return false;
    const value = matcher.value();
    if (matcher.comparator === 'contains') return idOf(value) === id;
    return (
      matcher.comparator === 'containsAny' &&
      Array.isArray(value) &&
      value.some(category => idOf(category) === id)
    );
  });
}

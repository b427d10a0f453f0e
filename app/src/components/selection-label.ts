import { localized } from '../intl';

/**
 * Says how many items are selected.
 *
 * @param collection "thread", "draft": what they are
 */
export function selectionLabel(count: number, collection?: string): string {
  switch (collection) {
    case 'thread':
      return count === 1 ? localized('1 thread selected') : localized('%@ threads selected', count);
    case 'draft':
      return count === 1 ? localized('1 draft selected') : localized('%@ drafts selected', count);
    default:
      return localized('%@ selected', count);
  }
}

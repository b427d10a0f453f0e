import { DateUtils, Utils, localized } from 'quenby-exports';
import type { ThreadListItem } from './thread-list-item';
import { shownDateOf } from './shown-date';

const MOST_NAMES = 3;

/** What a screen reader says about a row. */
export function threadAriaLabel(item: ThreadListItem): string {
  const { __dateGroupLabel: groupLabel, __dateGroupCollapsed: isCollapsed } = item;
  if (groupLabel && isCollapsed) return `${groupLabel}, ${localized('Collapsed')}`;

  const names = (item.participants ?? [])
    .filter(contact => !contact.isMe())
    .slice(0, MOST_NAMES)
    .map(contact => contact.displayName());
  const date = shownDateOf(item);
  const { length } = item.__messages ?? [];
  const newest = item.__messages?.at(-1);
  return [
    groupLabel,
    item.unread && localized('Unread'),
    names.filter(Boolean).join(', '),
    item.subject?.trim() || localized('No Subject'),
    newest && Utils.newSubject(newest.subject, item.subject ?? ''),
    date && DateUtils.shortTimeString(date),
    length > 1 && localized('%1$@ messages', length),
    item.attachmentCount > 0 && localized('has attachment'),
    item.starred && localized('starred'),
  ]
    .filter(Boolean)
    .join(', ');
}

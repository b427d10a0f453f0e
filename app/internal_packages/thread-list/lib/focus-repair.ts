import type { QueryResultSet, Thread } from 'quenby-exports';
import { isClosedGroup, isMessageRow, type ThreadListItem } from './thread-list-item';

type Rows = QueryResultSet<ThreadListItem>;

/** Also when it is still there, but does not belong there any more. */
export function hasLeft(thread: Thread, previous: Rows, next: Rows): boolean {
  if (next.offsetOfId(thread.id) === -1 && hasGap(thread, previous, next)) return true;
  const query = next.query();
  return query !== null && !thread.matches(query.matchers());
}

/**
 * Whether the rows around it are still there. If they are not, the person has only scrolled on, and
 * other rows are loaded now.
 */
function hasGap({ id }: Thread, previous: Rows, next: Rows): boolean {
  const position = previous.offsetOfId(id);
  if (position === -1) return false;
  let below = position + 1;
  while (isMessageOf(id, previous.modelAtOffset(below))) below += 1;
  return [position - 1, below].every(neighbour => {
    const row = previous.modelAtOffset(neighbour);
    return !row || next.offsetOfId(row.id) !== -1;
  });
}

function isMessageOf(threadId: string, row: ThreadListItem | undefined): boolean {
  return row !== undefined && isMessageRow(row) && row.__subRowOf === threadId;
}

/**
 * The row that the person goes on with after the one at this position has gone: the one that came
 * into its place. When the one above is unread, or there is nothing below, it is that one.
 *
 * @param isPassedOver what the list does not open by itself
 */
export function replacementFor(
  position: number,
  next: Rows,
  isPassedOver: (row: ThreadListItem) => boolean,
): ThreadListItem | null {
  const count = next.count();
  const { end } = next.range();
  const index = Math.max(0, position);
  const rowAt = (offset: number) => {
    const row = next.modelAtOffset(offset);
    return row && !isClosedGroup(row) && !isPassedOver(row) ? row : undefined;
  };
  const isAboveBetter = index > 0 && (rowAt(index - 1)?.unread || index >= end);
  const start = Math.min(isAboveBetter ? index - 1 : index, end - 1);
  for (let distance = 0; distance < count; distance++) {
    const row =
      rowAt(start + distance) ?? (start >= distance ? rowAt(start - distance) : undefined);
    if (row) return row;
  }
  return null;
}

import { Thread, messagesShownIn, type Category, type Message } from 'quenby-exports';
import type { GroupedThread } from './grouped-threads';
import { ThreadExpansion } from './thread-expansion';
import {
  subRowId,
  type ConversationRow,
  type MessageRow,
  type ThreadListItem,
} from './thread-list-item';

/** By conversation, oldest first. */
export type MessagesByThread = ReadonlyMap<string, readonly Message[]>;

/** The rows of each conversation: one, with its messages below it when it is open. */
export function projectExpanded(
  threads: readonly GroupedThread[],
  messages: MessagesByThread,
  inView: readonly Pick<Category, 'role'>[],
): ThreadListItem[][] {
  return threads.map(grouped => {
    const all = messages.get(grouped.thread.id);
    const { isInClosedGroup, groupLabel } = grouped;
    if (!all || (isInClosedGroup && !groupLabel)) return [];
    // Spam can refer to any conversation, and must not speak for it. A search also finds what is only there.
    const shown = messagesShownIn(inView, all);
    const own = shown.length > 0 ? shown : all;
    const row = conversationRow(grouped, own);
    const isOpen = !isInClosedGroup && own.length > 1 && ThreadExpansion.isExpanded(row.id);
    return isOpen ? [row, ...messageRows(row)] : [row];
  });
}

function conversationRow(
  { thread, groupLabel, isInClosedGroup }: GroupedThread,
  messages: readonly Message[],
): ConversationRow {
  return Object.assign(new Thread(thread), {
    __messages: messages,
    ...(groupLabel !== undefined && {
      __dateGroupLabel: groupLabel,
      __dateGroupCollapsed: groupLabel !== null && isInClosedGroup,
    }),
  });
}

/** The newest first, like the list itself. */
function messageRows(row: ConversationRow): MessageRow[] {
  return row.__messages
    .toSorted((one, other) => Number(other.date ?? 0) - Number(one.date ?? 0))
    .map(message =>
      Object.assign(new Thread({ ...row, id: subRowId(row.id, message.id) }), {
        __subRowOf: row.id,
        __message: message,
        __thread: row,
        __messages: row.__messages,
      }),
    );
}

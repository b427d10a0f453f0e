import type { Message, Thread } from 'quenby-exports';

export { messageRowId as subRowId } from 'quenby-exports';

/** A conversation as the list shows it, with those of its messages that the person may see. */
export interface ConversationRow extends Thread {
  /** Oldest first. */
  readonly __messages: readonly Message[];
  /** The date group that begins with this row. */
  readonly __dateGroupLabel?: string | null;
  /** The row stands for its whole group, which is closed. */
  readonly __dateGroupCollapsed?: boolean;
  readonly __subRowOf?: undefined;
}

/** One message of an open conversation. Its own id is that of a row, which no conversation has. */
export interface MessageRow extends Thread {
  readonly __messages: readonly Message[];
  /** The id of its conversation. */
  readonly __subRowOf: string;
  readonly __message: Message;
  readonly __thread: ConversationRow;
  readonly __dateGroupLabel?: undefined;
  readonly __dateGroupCollapsed?: undefined;
}

export type ThreadListItem = ConversationRow | MessageRow;

export function isMessageRow(item: ThreadListItem): item is MessageRow {
  return Boolean(item.__subRowOf);
}

/** Other features know nothing of rows for single messages. */
export function conversationOf(item: ThreadListItem): ConversationRow {
  return isMessageRow(item) ? item.__thread : item;
}

/** Whether the row is the heading of a group whose conversations are out of sight. */
export function isClosedGroup(item: ThreadListItem): boolean {
  return item.__dateGroupCollapsed === true;
}

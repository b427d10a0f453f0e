/**
 * The thread list shows the messages of an open conversation as rows of their own. Their ids travel
 * with selections and drags, and name no conversation that the database knows.
 */
const PREFIX = 'submsg:';

export function messageRowId(threadId: string, messageId: string): string {
  return `${PREFIX}${threadId}:${messageId}`;
}

export function isMessageRowId(rowId: string): boolean {
  return rowId.startsWith(PREFIX);
}

/** The conversation that a row belongs to, or is. */
export function threadIdOfRow(rowId: string): string {
  return isMessageRowId(rowId) ? rowId.slice(PREFIX.length).split(':')[0]! : rowId;
}

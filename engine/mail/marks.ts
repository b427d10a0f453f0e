import type { MailChange } from './mail-change';

/** What has been done with a message once and must not be done again; bits of EngineMessage.marks. */
export const mark = {
  /** The same message was known from another folder when this row was made. */
  copy: 1,
  /** The client has been told of a new message. */
  announced: 2,
  /** The client has been told of it once more, with its text, for its mail rules. */
  ruled: 4,
  /** Its recipients have been counted as contacts. */
  counted: 8,
} as const;

/** Sets a mark; false when the message had it already. */
export function markOnce(change: MailChange, messageId: string, bit: number): boolean {
  return (
    change.database.run(
      'UPDATE EngineMessage SET marks = marks | ? WHERE id = ? AND NOT marks & ?',
      bit,
      messageId,
      bit,
    ).changes > 0
  );
}

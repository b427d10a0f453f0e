import type { MailChange } from '../mail/mail-change';
import { searchRow } from '../message';
import type { MessageJSON } from '../model-json';

/** Makes a thread findable by its messages. `textOf`: what a message says. */
export function writeSearchRow(
  change: MailChange,
  threadId: string,
  messages: readonly MessageJSON[],
  textOf: (message: MessageJSON) => string,
): void {
  const thread = change.thread(threadId);
  if (!thread) return;
  const { subject, to_, from_, categories, body } = searchRow(
    [...thread.folders, ...thread.labels],
    messages.map(message => ({ ...message, text: textOf(message) })),
  );
  const known = rowNumberOf(change, threadId);
  if (known !== undefined) {
    change.database.run(
      `UPDATE ThreadSearch SET subject = ?, to_ = ?, from_ = ?, categories = ?, body = ?
        WHERE rowid = ?`,
      ...[subject, to_, from_, categories, body, known],
    );
    return;
  }
  const { lastInsertRowid } = change.database.run(
    `INSERT INTO ThreadSearch (content_id, subject, to_, from_, categories, body)
      VALUES (?, ?, ?, ?, ?, ?)`,
    ...[threadId, subject, to_, from_, categories, body],
  );
  change.database.run(
    'INSERT INTO EngineSearchRow (threadId, accountId, rowNumber) VALUES (?, ?, ?)',
    threadId,
    change.account.id,
    Number(lastInsertRowid),
  );
}

/** The thread has moved to other folders, or is gone. Its texts stay as they are. */
export function refreshSearchRow(change: MailChange, threadId: string): void {
  const rowNumber = rowNumberOf(change, threadId);
  if (rowNumber === undefined) return;
  const thread = change.thread(threadId);
  if (thread) {
    const { categories } = searchRow([...thread.folders, ...thread.labels], []);
    change.database.run(
      'UPDATE ThreadSearch SET categories = ? WHERE rowid = ?',
      categories,
      rowNumber,
    );
    change.database.run('UPDATE EngineSearchRow SET isOutdated = 0 WHERE threadId = ?', threadId);
  } else {
    change.database.run('DELETE FROM ThreadSearch WHERE rowid = ?', rowNumber);
    change.database.run('DELETE FROM EngineSearchRow WHERE threadId = ?', threadId);
  }
}

export function hasSearchRow(change: MailChange, threadId: string): boolean {
  return rowNumberOf(change, threadId) !== undefined;
}

function rowNumberOf(change: MailChange, threadId: string): number | undefined {
  return change.database.get<{ rowNumber: number }>(
    'SELECT rowNumber FROM EngineSearchRow WHERE threadId = ?',
    threadId,
  )?.rowNumber;
}

import {
  removeSearchRowStatements,
  searchRow,
  searchRowStatements,
} from '../../app/src/services/search/search-row';
import type { MailChange } from '../mail/mail-change';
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
  const row = searchRow(
    [...thread.folders, ...thread.labels],
    messages.map(message => ({ ...message, text: textOf(message) })),
  );
  const owner = { id: threadId, accountId: change.account.id };
  for (const { sql, values } of searchRowStatements(owner, row, rowNumberOf(change, threadId))) {
    change.database.run(sql, ...values);
  }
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
    for (const { sql, values } of removeSearchRowStatements(threadId, rowNumber)) {
      change.database.run(sql, ...values);
    }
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

import type { LocalMail } from '../local-mail';

/** A message whose text the search does not know. */
export interface UnsearchedMessage {
  /** Unix seconds. */
  readonly date: number;
  readonly messageId: string;
  readonly threadId: string;
}

/** Those of the newest conversations in a folder. */
export function unsearchedMessagesIn(
  { store }: Pick<LocalMail, 'store'>,
  folderId: string,
  threads: number,
): readonly UnsearchedMessage[] {
  return store.database.all<UnsearchedMessage>(
    `SELECT EngineUnsearched.date, messageId, threadId FROM EngineUnsearched
      JOIN Message ON Message.id = messageId WHERE threadId IN
        (SELECT id FROM ThreadCategory WHERE value = ?
          ORDER BY lastMessageReceivedTimestamp DESC LIMIT ?)`,
    folderId,
    threads,
  );
}

export function countUnsearched({ store, account }: Pick<LocalMail, 'store' | 'account'>): number {
  return store.database.get<{ count: number }>(
    'SELECT COUNT(*) AS count FROM EngineUnsearched WHERE accountId = ?',
    account.id,
  )!.count;
}

/** All of them, the newest first, `count` at a time: there can be a hundred thousand. */
export function* unsearchedMessages(
  { store, account }: Pick<LocalMail, 'store' | 'account'>,
  count: number,
): Generator<readonly UnsearchedMessage[]> {
  let last: Omit<UnsearchedMessage, 'threadId'> = { date: Number.MAX_SAFE_INTEGER, messageId: '' };
  for (;;) {
    const messages = store.database.all<UnsearchedMessage>(
      `SELECT EngineUnsearched.date, messageId, threadId
        FROM EngineUnsearched CROSS JOIN Message ON Message.id = messageId
        WHERE EngineUnsearched.accountId = ? AND (EngineUnsearched.date, messageId) < (?, ?)
        ORDER BY EngineUnsearched.date DESC, messageId DESC LIMIT ?`,
      account.id,
      last.date,
      last.messageId,
      count,
    );
    if (messages.length === 0) return;
    yield messages;
    last = messages[messages.length - 1];
  }
}

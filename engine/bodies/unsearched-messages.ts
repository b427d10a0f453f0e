import type { LocalMail } from '../local-mail';
import { firstSeenAt } from '../sync/first-sight';

/** Gmail lets all of a person's mail programs together carry 2.5 GB a day. These are some 0.8 GB. */
const TEXTS_PER_DAY = 20_000;
const DAY = 86_400;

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

/**
 * After which moment a message has to be for its text to be fetched now, in Unix seconds. At Gmail a large mailbox takes
 * some days: whoever carries too much there is locked out, with all their mail programs.
 */
export function dueAfter({ account, folders, state, store }: LocalMail): number {
  const inbox = folders.areLabels ? folders.withRole('inbox') : undefined;
  if (!inbox) return -Infinity;
  const now = Date.now() / 1000;
  const days = Math.floor((now - (firstSeenAt(state, inbox.path) ?? now)) / DAY);
  const newestOfOthers = store.database.get<{ date: number }>(
    'SELECT date FROM Message WHERE accountId = ? ORDER BY date DESC LIMIT 1 OFFSET ?',
    account.id,
    (Math.max(days, 0) + 1) * TEXTS_PER_DAY,
  );
  return newestOfOthers?.date ?? -Infinity;
}

/** @param after in Unix seconds */
export function countUnsearched(
  { store, account }: Pick<LocalMail, 'store' | 'account'>,
  after: number,
): number {
  return store.database.get<{ count: number }>(
    'SELECT COUNT(*) AS count FROM EngineUnsearched WHERE accountId = ? AND date > ?',
    account.id,
    after,
  )!.count;
}

/**
 * All of them, the newest first, `count` at a time: there can be a hundred thousand.
 *
 * @param after in Unix seconds
 */
export function* unsearchedMessages(
  { store, account }: Pick<LocalMail, 'store' | 'account'>,
  count: number,
  after = -Infinity,
): Generator<readonly UnsearchedMessage[]> {
  let last: Omit<UnsearchedMessage, 'threadId'> = { date: Number.MAX_SAFE_INTEGER, messageId: '' };
  for (;;) {
    const messages = store.database.all<UnsearchedMessage>(
      `SELECT EngineUnsearched.date, messageId, threadId
        FROM EngineUnsearched CROSS JOIN Message ON Message.id = messageId
        WHERE EngineUnsearched.accountId = ? AND (EngineUnsearched.date, messageId) < (?, ?)
          AND EngineUnsearched.date > ?
        ORDER BY EngineUnsearched.date DESC, messageId DESC LIMIT ?`,
      account.id,
      last.date,
      last.messageId,
      after,
      count,
    );
    if (messages.length === 0) return;
    yield messages;
    last = messages[messages.length - 1];
  }
}

import type { ClientMessage } from '../../app/src/flux/models/engine-protocol';
import type { ServiceDatabase } from '../service-database';

export const acceptedMessageTables = [
  `CREATE TABLE IF NOT EXISTS AcceptedMessage (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    mailboxId TEXT NOT NULL REFERENCES Mailbox (id) ON DELETE CASCADE,
    taskId TEXT,
    text TEXT NOT NULL,
    UNIQUE (mailboxId, taskId)
  )`,
];

/** With a task by whose id its answer is known. */
export type AcceptedMessage = ClientMessage<{ readonly id: string }>;

/**
 * What clients were promised and no engine of the mailbox has answered yet. It outlives the engine and
 * the service, and the next engine gets it in the same order.
 */
export class AcceptedMessages {
  /** Messages whose texts are awaited, by the number of the request. */
  private readonly awaited = new Map<number, Set<string>>();

  constructor(
    private readonly database: ServiceDatabase,
    private readonly mailboxId: string,
  ) {
    for (const { number, text } of this.rows()) this.noteAwaited(number, JSON.parse(text));
  }

  get areThere(): boolean {
    const sql = 'SELECT 1 FROM AcceptedMessage WHERE mailboxId = ? LIMIT 1';
    return this.database.get(sql, this.mailboxId) !== undefined;
  }

  /** Whether anybody still waits for a change, and not only for something to read. */
  get areTasksThere(): boolean {
    const sql = 'SELECT 1 FROM AcceptedMessage WHERE mailboxId = ? AND taskId IS NOT NULL LIMIT 1';
    return this.database.get(sql, this.mailboxId) !== undefined;
  }

  /** Whether any line about messages could answer something. */
  get awaitsTexts(): boolean {
    return this.awaited.size > 0;
  }

  add(message: AcceptedMessage): void {
    const { lastInsertRowid, changes } = this.database.run(
      'INSERT OR IGNORE INTO AcceptedMessage (mailboxId, taskId, text) VALUES (?, ?, ?)',
      this.mailboxId,
      message.type === 'queue-task' ? message.task.id : null,
      JSON.stringify(message),
    );
    if (changes > 0) this.noteAwaited(Number(lastInsertRowid), message);
  }

  all(): AcceptedMessage[] {
    return this.rows().map(({ text }) => JSON.parse(text) as AcceptedMessage);
  }

  /** The engine has stored the task: from now on it sees to it. */
  noteTask(taskId: string): void {
    this.database.run(
      'DELETE FROM AcceptedMessage WHERE mailboxId = ? AND taskId = ?',
      this.mailboxId,
      taskId,
    );
  }

  /** The text of the message has been told, or that there is none. */
  noteText(messageId: string): void {
    for (const [number, ids] of this.awaited) {
      if (!ids.delete(messageId) || ids.size > 0) continue;
      this.awaited.delete(number);
      this.database.run('DELETE FROM AcceptedMessage WHERE number = ?', number);
    }
  }

  /** An engine listens and has got them. These have no answer by which one could tell. */
  forgetSent(): void {
    const numbers = this.rows()
      .filter(({ taskId, number }) => taskId === null && !this.awaited.has(number))
      .map(({ number }) => number);
    for (const number of numbers) {
      this.database.run('DELETE FROM AcceptedMessage WHERE number = ?', number);
    }
  }

  private noteAwaited(number: number, message: AcceptedMessage): void {
    if (message.type === 'need-bodies' && message.ids.length > 0) {
      this.awaited.set(number, new Set(message.ids));
    }
  }

  private rows(): { number: number; taskId: string | null; text: string }[] {
    return this.database.all(
      'SELECT number, taskId, text FROM AcceptedMessage WHERE mailboxId = ? ORDER BY number',
      this.mailboxId,
    );
  }
}

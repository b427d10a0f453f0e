import type { Account } from '../account';
import type { MailDatabase } from '../database/mail-database';
import type { TableName } from '../database/tables';
import type { MessageJSON, ModelJSON, ThreadJSON } from '../model-json';

/** The account's mail as the database has it. */
export class MailReader {
  constructor(
    readonly database: MailDatabase,
    readonly account: Account,
  ) {}

  message(id: string): MessageJSON | undefined {
    return this.object<MessageJSON>('Message', id);
  }

  /** The text of a message; undefined while it has not been fetched. */
  body(messageId: string): string | undefined {
    return this.database.get<{ value: string }>(
      'SELECT value FROM MessageBody WHERE id = ?',
      messageId,
    )?.value;
  }

  thread(id: string): ThreadJSON | undefined {
    return this.object<ThreadJSON>('Thread', id);
  }

  /** All messages of a thread that lie in some folder, oldest first. */
  messagesOfThread(threadId: string): MessageJSON[] {
    return this.database
      .all<{ data: string }>(
        `SELECT data FROM Message LEFT JOIN EngineMessage ON EngineMessage.id = Message.id
          WHERE threadId = ? AND lostAt IS NULL ORDER BY date`,
        threadId,
      )
      .map(({ data }) => JSON.parse(data) as MessageJSON);
  }

  object<T extends ModelJSON>(table: TableName, id: string): T | undefined {
    const row = this.database.get<{ data: string }>(
      `SELECT data FROM \`${table}\` WHERE id = ?`,
      id,
    );
    return row && (JSON.parse(row.data) as T);
  }
}

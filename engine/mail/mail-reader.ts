import type { Account } from '../account';
import type { MailDatabase } from '../database/mail-database';
import type { TableName } from '../database/tables';
import type { StoredMetadata } from '../metadata/stored-metadata';
import type { MessageJSON, MetadataJSON, ModelJSON, ThreadJSON } from '../model-json';
import { RecentRows } from './recent-rows';

/** The account's mail as the database has it. */
export class MailReader {
  constructor(
    readonly database: MailDatabase,
    readonly account: Account,
    readonly metadata: StoredMetadata,
    protected readonly recent = new RecentRows(),
  ) {}

  message(id: string): MessageJSON | undefined {
    return this.row<MessageJSON>('Message', id);
  }

  /**
   * The messages that carry a Message-ID, a draft first. The plus keeps SQLite from looking through
   * all messages of the account instead.
   */
  messagesNamed(headerMessageId: string): MessageJSON[] {
    return this.database
      .all<{ data: string }>(
        `SELECT data FROM Message WHERE headerMessageId = ? AND +accountId = ?
          ORDER BY draft DESC, id`,
        headerMessageId,
        this.account.id,
      )
      .map(({ data }) => JSON.parse(data) as MessageJSON);
  }

  /** The text of a message; undefined while it has not been fetched. */
  body(messageId: string): string | undefined {
    return this.database.get<{ value: string }>(
      'SELECT value FROM MessageBody WHERE id = ?',
      messageId,
    )?.value;
  }

  thread(id: string): ThreadJSON | undefined {
    return this.row<ThreadJSON>('Thread', id);
  }

  /** All messages of a thread that lie in some folder, oldest first. */
  messagesOfThread(threadId: string): readonly MessageJSON[] {
    return this.idsOfThread(threadId).flatMap(id => this.message(id) ?? []);
  }

  /** Those that have left their folder and may turn up in another one. */
  lostMessagesOfThread(threadId: string): MessageJSON[] {
    return this.database
      .all<{ id: string }>(
        `SELECT Message.id FROM Message JOIN EngineMessage ON EngineMessage.id = Message.id
          WHERE threadId = ? AND lostAt IS NOT NULL ORDER BY date`,
        threadId,
      )
      .flatMap(({ id }) => this.message(id) ?? []);
  }

  private idsOfThread(threadId: string): string[] {
    return this.database
      .all<{ id: string }>(
        `SELECT Message.id FROM Message LEFT JOIN EngineMessage ON EngineMessage.id = Message.id
          WHERE threadId = ? AND lostAt IS NULL ORDER BY date`,
        threadId,
      )
      .map(({ id }) => id);
  }

  /** The conversation that knows a message, be it there or only named by others. */
  threadKnowing(headerMessageId: string): string | undefined {
    return this.database.get<{ threadId: string }>(
      'SELECT threadId FROM EngineReference WHERE accountId = ? AND headerMessageId = ?',
      this.account.id,
      headerMessageId,
    )?.threadId;
  }

  /** What packages keep on a conversation, found again however it was put together since. */
  metadataOfThread(threadId: string): MetadataJSON[] {
    if (!this.metadata.hasThreads) return [];
    const known = this.database.all<{ headerMessageId: string }>(
      'SELECT headerMessageId FROM EngineReference WHERE threadId = ?',
      threadId,
    );
    return this.metadata.ofThread(known.map(({ headerMessageId }) => headerMessageId));
  }

  private row<T extends MessageJSON | ThreadJSON>(table: TableName, id: string): T | undefined {
    let row = this.recent.get(id) as T | null | undefined;
    if (row === undefined) {
      row = this.object<T>(table, id) ?? null;
      this.recent.set(id, row);
    }
    return row ?? undefined;
  }

  object<T extends ModelJSON>(table: TableName, id: string): T | undefined {
    const row = this.database.get<{ data: string }>(
      `SELECT data FROM \`${table}\` WHERE id = ?`,
      id,
    );
    return row && (JSON.parse(row.data) as T);
  }
}

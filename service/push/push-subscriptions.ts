import type { PushSubscription } from 'web-push';
import type { ServiceDatabase } from '../service-database';

export const pushTables = [
  `CREATE TABLE IF NOT EXISTS PushSubscription (
    endpoint TEXT PRIMARY KEY,
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    keys TEXT NOT NULL
  ) WITHOUT ROWID`,
];

/** Browsers that want to hear of new mail while no page of theirs is open. */
export class PushSubscriptions {
  constructor(private readonly database: ServiceDatabase) {}

  /** False when the browser still belongs to another person: it gets itself a new address then. */
  save(personId: string, { endpoint, keys }: PushSubscription): boolean {
    const { changes } = this.database.run(
      `INSERT INTO PushSubscription (endpoint, personId, keys) VALUES (?, ?, ?)
        ON CONFLICT DO UPDATE SET keys = excluded.keys WHERE personId = excluded.personId`,
      endpoint,
      personId,
      JSON.stringify(keys),
    );
    return changes > 0;
  }

  remove(personId: string, endpoint: string): void {
    this.database.run(
      'DELETE FROM PushSubscription WHERE personId = ? AND endpoint = ?',
      personId,
      endpoint,
    );
  }

  removeAll(personId: string): void {
    this.database.run('DELETE FROM PushSubscription WHERE personId = ?', personId);
  }

  /** Of everybody who has the mailbox in their mail. */
  forMailbox(mailboxId: string): (PushSubscription & { personId: string })[] {
    return this.database
      .all<{ endpoint: string; keys: string; personId: string }>(
        `SELECT endpoint, keys, personId FROM PushSubscription JOIN MailboxAccess USING (personId)
          WHERE mailboxId = ? AND isAdded = 1`,
        mailboxId,
      )
      .map(row => ({ ...row, keys: JSON.parse(row.keys) as PushSubscription['keys'] }));
  }
}

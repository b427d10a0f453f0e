import type { ServiceDatabase } from '../service-database';

export const publishedRuleTables = [
  `CREATE TABLE IF NOT EXISTS PublishedRules (
    mailboxId TEXT PRIMARY KEY REFERENCES Mailbox (id) ON DELETE CASCADE,
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    script TEXT NOT NULL
  )`,
];

interface PublishedRules {
  readonly personId: string;
  readonly script: string;
}

/** Whose rules each mail server was given last. It runs those of one person, who may have a colleague. */
export class PublishedRuleNotes {
  constructor(private readonly database: ServiceDatabase) {}

  get(mailboxId: string): PublishedRules | undefined {
    return this.database.get(
      'SELECT personId, script FROM PublishedRules WHERE mailboxId = ?',
      mailboxId,
    );
  }

  note(mailboxId: string, { personId, script }: PublishedRules): void {
    this.database.run(
      'INSERT OR REPLACE INTO PublishedRules (mailboxId, personId, script) VALUES (?, ?, ?)',
      mailboxId,
      personId,
      script,
    );
  }
}

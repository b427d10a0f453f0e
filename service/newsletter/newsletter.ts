import type { Answer, PersonExchange } from '../http/exchange';
import type { ServiceDatabase } from '../service-database';

export const newsletterTables = [
  `CREATE TABLE IF NOT EXISTS NewsletterReader (
    emailAddress TEXT NOT NULL COLLATE NOCASE,
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    name TEXT NOT NULL,
    status TEXT NOT NULL,
    PRIMARY KEY (personId, emailAddress)
  ) WITHOUT ROWID`,
];

/** The words by which the client decides whether to ask. */
type Status = 'Never Subscribed' | 'Subscribed' | 'Unsubscribed';

/** Who wants to hear of news. Whoever writes them takes the addresses from here. */
export class Newsletter {
  constructor(private readonly database: ServiceDatabase) {}

  statusOf(personId: string, emailAddress: string): Status {
    const row = this.database.get<{ status: Status }>(
      'SELECT status FROM NewsletterReader WHERE personId = ? AND emailAddress = ?',
      personId,
      emailAddress,
    );
    return row?.status ?? 'Never Subscribed';
  }

  change(personId: string, emailAddress: string, name: string, status: Status): void {
    this.database.run(
      `INSERT OR REPLACE INTO NewsletterReader (emailAddress, personId, name, status)
        VALUES (?, ?, ?, ?)`,
      emailAddress,
      personId,
      name,
      status,
    );
  }
}

/** GET, POST and DELETE /api/newsletter/first-account/:address */
export function answerNewsletter({
  service,
  session: { personId },
  request,
  parts,
  query,
}: PersonExchange): Answer {
  const address = parts['address']!;
  const name = query.get('name') ?? '';
  if (request.method === 'POST') service.newsletter.change(personId, address, name, 'Subscribed');
  if (request.method === 'DELETE') {
    service.newsletter.change(personId, address, name, 'Unsubscribed');
  }
  return { status: service.newsletter.statusOf(personId, address) };
}

import { randomUUID } from 'node:crypto';
import { readJson } from '../http/body';
import type { Answer, PersonExchange } from '../http/exchange';
import { Refusal } from '../http/refusal';
import type { ServiceDatabase } from '../service-database';

export const mailRuleTables = [
  `CREATE TABLE IF NOT EXISTS MailRuleList (
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    emailAddress TEXT NOT NULL,
    rules TEXT NOT NULL,
    updatedAt TEXT NOT NULL,
    PRIMARY KEY (personId, emailAddress)
  ) WITHOUT ROWID`,
];

interface MailRuleList {
  readonly rules: readonly unknown[];
  /** Names this state of the list; null while there is none. */
  readonly updatedAt: string | null;
}

/** The mail rules that a person has made, for each of their addresses. */
export class MailRuleLists {
  constructor(private readonly database: ServiceDatabase) {}

  get(personId: string, emailAddress: string): MailRuleList {
    const row = this.database.get<{ rules: string; updatedAt: string }>(
      'SELECT rules, updatedAt FROM MailRuleList WHERE personId = ? AND emailAddress = ?',
      personId,
      emailAddress.toLowerCase(),
    );
    if (!row) return { rules: [], updatedAt: null };
    return { rules: JSON.parse(row.rules) as unknown[], updatedAt: row.updatedAt };
  }

  replace(personId: string, emailAddress: string, rules: readonly unknown[]): string {
    // Never the same twice, whatever the clock does: clients compare these to see whether they are behind.
    const updatedAt = `${new Date().toISOString()} ${randomUUID().slice(0, 8)}`;
    this.database.run(
      `INSERT OR REPLACE INTO MailRuleList (personId, emailAddress, rules, updatedAt)
        VALUES (?, ?, ?, ?)`,
      personId,
      emailAddress.toLowerCase(),
      JSON.stringify(rules),
      updatedAt,
    );
    return updatedAt;
  }
}

/** GET /v1/mailrules/:address */
export function tellMailRules({ service, session, parts }: PersonExchange): Answer {
  return service.mailRules.get(session.personId, parts['address']!);
}

/** PUT /v1/mailrules/:address */
export async function replaceMailRules({
  service,
  session,
  parts,
  request,
}: PersonExchange): Promise<Answer> {
  const { rules, since } = await readJson(request);
  if (!Array.isArray(rules)) throw new Refusal(400, 'There are no rules in this request.');
  const [personId, address] = [session.personId, parts['address']!];
  // Made from an older list, this one would take back what another device has just said.
  if (since !== undefined && since !== service.mailRules.get(personId, address).updatedAt) {
    throw new Refusal(409, 'Another device has changed these rules meanwhile.');
  }
  const updatedAt = service.mailRules.replace(personId, address, rules);
  // Browsers may have to file mail in a folder that a desktop has made a moment ago.
  for (const { id, emailAddress } of service.mailboxes.of(personId)) {
    if (emailAddress.toLowerCase() === address.toLowerCase()) service.engines.lookAround(id);
  }
  return { updatedAt };
}

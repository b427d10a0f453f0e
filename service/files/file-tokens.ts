import type { Answer, PersonExchange } from '../http/exchange';
import type { Session } from '../people/sessions';
import { newToken, tokenHash } from '../secrets';
import type { ServiceDatabase } from '../service-database';

export const fileTokenTables = [
  `CREATE TABLE IF NOT EXISTS FileToken (
    id TEXT PRIMARY KEY,
    sessionId TEXT NOT NULL REFERENCES Session ON DELETE CASCADE,
    endsAt INTEGER NOT NULL
  ) WITHOUT ROWID`,
];

/** Clients renew a token ten minutes before its end, and those that live no longer than that all the time. */
const SECONDS = 3600;

/**
 * Lets a page load files for a while. It stands in their addresses, where the session's own token would
 * end up in histories and logs.
 */
export class FileTokens {
  constructor(private readonly database: ServiceDatabase) {}

  issue({ id }: Session): { token: string; endsAt: number } {
    const token = newToken();
    const endsAt = Date.now() + SECONDS * 1000;
    this.database.run('DELETE FROM FileToken WHERE endsAt < ?', Date.now());
    this.database.run(
      'INSERT INTO FileToken (id, sessionId, endsAt) VALUES (?, ?, ?)',
      tokenHash(token),
      id,
      endsAt,
    );
    return { token, endsAt };
  }

  personWith(token: string): string | undefined {
    const row = this.database.get<{ personId: string }>(
      `SELECT personId FROM FileToken JOIN Session ON Session.id = sessionId
        WHERE FileToken.id = ? AND endsAt > ?`,
      tokenHash(token),
      Date.now(),
    );
    return row?.personId;
  }
}

/** GET /v1/auth/file-token */
export function issueFileToken({ service, session }: PersonExchange): Answer {
  const { token, endsAt } = service.fileTokens.issue(session);
  return { token, expiresAt: new Date(endsAt).toISOString(), expiresIn: SECONDS };
}

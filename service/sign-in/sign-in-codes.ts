import { hash } from 'node:crypto';
import type { DevicePasswords } from '../gateway/device-passwords';
import type { Sessions } from '../people/sessions';
import { areEqual, newToken, tokenHash } from '../secrets';
import type { ServiceDatabase } from '../service-database';
import type { SignInClient } from './sign-in-clients';

export const signInCodeTables = [
  /** `sessionId`: what the code has been exchanged for. */
  `CREATE TABLE IF NOT EXISTS SignInCode (
    id TEXT PRIMARY KEY,
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    client TEXT NOT NULL,
    redirectUri TEXT NOT NULL,
    challenge TEXT NOT NULL,
    endsAt INTEGER NOT NULL,
    sessionId TEXT
  ) WITHOUT ROWID`,
];

/** What a code is good for: only the program that asked for it can use it. */
export interface CodeRequest {
  readonly client: SignInClient;
  readonly redirectUri: string;
  /** The hash of a secret that the program keeps until the exchange. */
  readonly challenge: string;
}

interface Row {
  readonly id: string;
  readonly personId: string;
  readonly client: SignInClient;
  readonly redirectUri: string;
  readonly challenge: string;
  readonly endsAt: number;
  readonly sessionId: string | null;
}

const MINUTE = 60_000;
/** A code that comes again later is still recognised as used. */
const REMEMBERED_FOR = 24 * 60 * MINUTE;

export class SignInCodes {
  constructor(
    private readonly database: ServiceDatabase,
    private readonly sessions: Sessions,
    private readonly devicePasswords: DevicePasswords,
  ) {}

  issue(personId: string, { client, redirectUri, challenge }: CodeRequest): string {
    const code = newToken();
    const now = Date.now();
    this.database.run('DELETE FROM SignInCode WHERE endsAt < ?', now - REMEMBERED_FOR);
    this.database.run(
      `INSERT INTO SignInCode (id, personId, client, redirectUri, challenge, endsAt)
        VALUES (?, ?, ?, ?, ?, ?)`,
      tokenHash(code),
      personId,
      client,
      redirectUri,
      challenge,
      now + 2 * MINUTE,
    );
    return code;
  }

  /** Those with which no program has come yet. */
  endUnused(personId: string): void {
    this.database.run('DELETE FROM SignInCode WHERE personId = ? AND sessionId IS NULL', personId);
  }

  /** Starts a session for a good code. One that is used twice was stolen: then its session ends too. */
  exchange(
    code: string,
    { client, redirectUri, verifier }: Omit<CodeRequest, 'challenge'> & { verifier: string },
  ): { personId: string; sessionId: string; token: string } | undefined {
    const id = tokenHash(code);
    const row = this.database.get<Row>('SELECT * FROM SignInCode WHERE id = ?', id);
    if (!row) return undefined;
    if (row.sessionId !== null) {
      this.devicePasswords.revokeOfSession(row.sessionId);
      this.sessions.end(row.sessionId);
      return undefined;
    }
    const isMeant = row.client === client && row.redirectUri === redirectUri;
    const challenge = hash('sha256', verifier, 'base64url');
    if (!isMeant || row.endsAt < Date.now() || !areEqual(challenge, row.challenge)) {
      return undefined;
    }
    return this.database.write(() => {
      const session = this.sessions.start(row.personId, client);
      this.database.run('UPDATE SignInCode SET sessionId = ? WHERE id = ?', session.id, id);
      return { personId: row.personId, sessionId: session.id, token: session.token };
    });
  }
}

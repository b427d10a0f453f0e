import type { Tables } from '../../engine/database/sqlite-file';
import { newToken, tokenHash } from '../secrets';
import type { ServiceDatabase } from '../service-database';

export const sessionTables: Tables = [
  `CREATE TABLE IF NOT EXISTS Session (
    id TEXT PRIMARY KEY,
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    client TEXT NOT NULL,
    createdAt INTEGER NOT NULL,
    usedAt INTEGER NOT NULL
  ) WITHOUT ROWID`,
  ['Session', 'browser', 'TEXT'],
];

/** A program in which somebody has signed in. */
export interface Session {
  /** Tells nothing of the token. */
  readonly id: string;
  readonly personId: string;
  readonly client: 'web' | 'desktop';
  /** Unix milliseconds. */
  readonly createdAt: number;
  readonly usedAt: number;
  /** As in "Chrome, Android"; null until it has asked for something. */
  readonly browser: string | null;
}

/** How exactly it is known when a session was used last. */
const HOUR = 3_600_000;

export class Sessions {
  private readonly endings = new Map<string, Set<() => void>>();

  constructor(private readonly database: ServiceDatabase) {}

  /** Gives the token, which is known to nobody else from then on. */
  start(personId: string, client: Session['client']): { id: string; token: string } {
    const token = newToken();
    const id = tokenHash(token);
    const now = Date.now();
    this.database.run(
      'INSERT INTO Session (id, personId, client, createdAt, usedAt) VALUES (?, ?, ?, ?, ?)',
      id,
      personId,
      client,
      now,
      now,
    );
    return { id, token };
  }

  /** @param browser which asks now, if it is one */
  withToken(token: string, browser?: string): Session | undefined {
    const session = this.database.get<Session>(
      'SELECT * FROM Session WHERE id = ?',
      tokenHash(token),
    );
    if (!session) return undefined;
    const isNews = browser !== undefined && browser !== session.browser;
    if (isNews || session.usedAt < Date.now() - HOUR) {
      this.database.note(
        'UPDATE Session SET usedAt = ?, browser = ? WHERE id = ?',
        Date.now(),
        browser ?? session.browser,
        session.id,
      );
    }
    return session;
  }

  has(id: string): boolean {
    return this.database.get('SELECT 1 FROM Session WHERE id = ?', id) !== undefined;
  }

  ofPerson(personId: string): Session[] {
    return this.database.all<Session>(
      'SELECT * FROM Session WHERE personId = ? ORDER BY usedAt DESC',
      personId,
    );
  }

  end(id: string): void {
    this.database.run('DELETE FROM Session WHERE id = ?', id);
    for (const end of this.endings.get(id) ?? []) end();
  }

  endAll(personId: string): void {
    for (const { id } of this.ofPerson(personId)) this.end(id);
  }

  /** Calls `end` when the session ends. Returns what takes that back. */
  onEnd(id: string, end: () => void): () => void {
    const endings = this.endings.get(id) ?? new Set();
    this.endings.set(id, endings.add(end));
    return () => {
      endings.delete(end);
      if (endings.size === 0) this.endings.delete(id);
    };
  }
}

import { readJson } from '../http/body';
import type { Answer, PersonExchange } from '../http/exchange';
import { Refusal } from '../http/refusal';
import type { Mailbox } from '../mailboxes/mailboxes';
import type { ServiceDatabase } from '../service-database';

export const settingTables = [
  /**
   * `version`: rises with each change of any of the person's settings, and goes by the clock: devices may have seen more
   * than an old copy of this file holds.
   */
  `CREATE TABLE IF NOT EXISTS Setting (
    personId TEXT NOT NULL REFERENCES Person ON DELETE CASCADE,
    key TEXT NOT NULL,
    value TEXT NOT NULL,
    version INTEGER NOT NULL,
    PRIMARY KEY (personId, key)
  ) WITHOUT ROWID`,
];

/** The preferences that follow people to all their devices. What most of them mean is the clients' business. */
export class SettingKeys {
  constructor(private readonly database: ServiceDatabase) {}

  /** Raised by every change. */
  versionOf(personId: string): number {
    const sql = 'SELECT IFNULL(MAX(version), 0) AS version FROM Setting WHERE personId = ?';
    return this.database.get<{ version: number }>(sql, personId)!.version;
  }

  changedSince(personId: string, version: number): Record<string, unknown> {
    const rows = this.database.all<{ key: string; value: string }>(
      'SELECT key, value FROM Setting WHERE personId = ? AND version > ?',
      personId,
      version,
    );
    return Object.fromEntries(rows.map(({ key, value }) => [key, JSON.parse(value)]));
  }

  /**
   * Those that people have for a mailbox. Its engine knows by them what is written to its people, and as whom they
   * answer invitations.
   */
  aliasesOf({ id, emailAddress }: Pick<Mailbox, 'id' | 'emailAddress'>): readonly string[] {
    const rows = this.database.all<{ value: string }>(
      `SELECT value FROM Setting JOIN MailboxAccess USING (personId)
        WHERE key = 'aliases' AND mailboxId = ? AND isAdded = 1 ORDER BY personId`,
      id,
    );
    // As clients write them: the mailbox's address, a space, the alias. Nobody has checked that they did.
    const beginning = `${emailAddress.toLowerCase()} `;
    const ids = rows.flatMap(({ value }) => JSON.parse(value)).map(alias => String(alias?.id));
    const own = ids.filter(each => each.startsWith(beginning));
    return [...new Set(own.map(each => each.slice(beginning.length)))];
  }

  /**
   * All or nothing.
   *
   * @param known up to where the client has read. False when one of these has changed since: it would take
   *   back what another device has just said
   */
  change(personId: string, changes: Readonly<Record<string, unknown>>, known?: number): boolean {
    return this.database.write(() => {
      const news = known === undefined ? {} : this.changedSince(personId, known);
      if (Object.keys(changes).some(key => Object.hasOwn(news, key))) return false;
      const version = Math.max(this.versionOf(personId) + 1, Date.now());
      for (const [key, value] of Object.entries(changes)) {
        this.database.run(
          'INSERT OR REPLACE INTO Setting (personId, key, value, version) VALUES (?, ?, ?, ?)',
          personId,
          key,
          JSON.stringify(value),
          version,
        );
      }
      return true;
    });
  }
}

/** GET /v1/settings/keys */
export function tellSettings({ service, session, query }: PersonExchange): Answer {
  const { settingKeys } = service;
  const version = settingKeys.versionOf(session.personId);
  const since = Number(query.get('since') || 0);
  // Of a store that is gone, or of nobody: then everything is news.
  const isKnown = Number.isInteger(since) && since >= 0 && since <= version;
  return {
    keys: settingKeys.changedSince(session.personId, isKnown ? since : 0),
    // Also for an empty store: a client without one would take each answer for the first, and its own
    // changes for old ones.
    cursor: `${version}`,
  };
}

/** POST /v1/settings/keys */
export async function changeSettings({
  service,
  session,
  request,
}: PersonExchange): Promise<Answer> {
  const { changes, cursor } = await readJson(request);
  if (typeof changes !== 'object' || changes === null || Array.isArray(changes)) {
    throw new Refusal(400, 'There are no changes in this request.');
  }
  const known = typeof cursor === 'string' ? Number(cursor) : undefined;
  const isTaken = service.settingKeys.change(
    session.personId,
    changes as object as Record<string, unknown>,
    known,
  );
  if (!isTaken) throw new Refusal(409, 'Another device has changed this meanwhile.');
  return {};
}

/** GET /v1/settings: where older services kept everything as one. Clients ask once, for a beginning. */
export function tellNoOldSettings(): Answer {
  return { settings: null };
}

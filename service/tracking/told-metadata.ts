import type { ServiceDatabase } from '../service-database';
import type { Scope } from '../moments/scope';
import { MARKING_PACKAGES, type MarkedValue } from './marked-value';

export const toldMetadataTables = [
  /**
   * What engines and test pages have told us of their messages' metadata, and what we have counted since.
   * `owner`: the person, for accounts that this service does not have; "" for a mailbox of its own, which
   * several people can use. `changeNumber`: rises with each change of any row, and goes by the clock: devices may
   * have seen more than an old copy of this file holds. `isOwed`: our own copy of the
   * message does not say it yet.
   */
  `CREATE TABLE IF NOT EXISTS ToldMetadata (
    owner TEXT NOT NULL,
    accountId TEXT NOT NULL,
    objectId TEXT NOT NULL,
    pluginId TEXT NOT NULL,
    objectType TEXT NOT NULL,
    version INTEGER NOT NULL,
    value TEXT NOT NULL,
    token TEXT,
    headerMessageId TEXT,
    recipients TEXT NOT NULL,
    changeNumber INTEGER NOT NULL UNIQUE,
    isOwed INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (owner, accountId, objectId, pluginId)
  ) WITHOUT ROWID`,
  'CREATE UNIQUE INDEX IF NOT EXISTS ToldMetadataToken ON ToldMetadata (token) WHERE token IS NOT NULL',
  'CREATE INDEX IF NOT EXISTS ToldMetadataOwed ON ToldMetadata (accountId) WHERE isOwed = 1',
];

export interface ToldMetadata {
  readonly owner: string;
  readonly accountId: string;
  readonly objectId: string;
  readonly pluginId: string;
  readonly objectType: string;
  readonly version: number;
  readonly value: MarkedValue | null;
  readonly headerMessageId: string | null;
  /** In lower case. */
  readonly recipients: readonly string[];
  readonly changeNumber: number;
}

type Row = Omit<ToldMetadata, 'value' | 'recipients'> & { value: string; recipients: string };

export class ToldMetadataStore {
  /** Called after each change. */
  readonly listeners = new Set<() => void>();

  constructor(private readonly database: ServiceDatabase) {}

  get lastChange(): number {
    const sql = 'SELECT IFNULL(MAX(changeNumber), 0) AS last FROM ToldMetadata';
    return this.database.get<{ last: number }>(sql)!.last;
  }

  /** A version that is not higher than ours comes from somebody who has not heard of ours. */
  save(told: Omit<ToldMetadata, 'changeNumber'>, { isOwed = false } = {}): void {
    const { owner, accountId, objectId, pluginId } = told;
    // Anybody can write one into another value, and a token stands in one place only.
    const token = MARKING_PACKAGES.includes(pluginId) ? told.value?.tracking_token : null;
    this.database.write(() => {
      const before = this.version(told, objectId, pluginId);
      this.database.run(
        `INSERT OR REPLACE INTO ToldMetadata (owner, accountId, objectId, pluginId, objectType, version,
          value, token, headerMessageId, recipients, changeNumber, isOwed)
          VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        ...[owner, accountId, objectId, pluginId, told.objectType],
        Math.max(told.version, (before ?? 0) + 1),
        JSON.stringify(told.value),
        token ?? null,
        told.headerMessageId,
        JSON.stringify(told.recipients),
        Math.max(this.lastChange + 1, Date.now()),
        Number(isOwed),
      );
    });
    for (const listener of this.listeners) listener();
  }

  version({ owner, accountId }: Scope, objectId: string, pluginId: string): number | undefined {
    const row = this.database.get<{ version: number }>(
      `SELECT version FROM ToldMetadata
        WHERE owner = ? AND accountId = ? AND objectId = ? AND pluginId = ?`,
      owner,
      accountId,
      objectId,
      pluginId,
    );
    return row?.version;
  }

  withToken(token: string): ToldMetadata | undefined {
    const row = this.database.get<Row>('SELECT * FROM ToldMetadata WHERE token = ?', token);
    return row && toldOf(row);
  }

  /** Of an account, and of what it shares with the person's other devices. */
  changedSince(own: Scope, shared: Scope, change: number): ToldMetadata[] {
    return this.database
      .all<Row>(
        `SELECT * FROM ToldMetadata
          WHERE (owner, accountId) IN (VALUES (?, ?), (?, ?)) AND changeNumber > ?
          ORDER BY changeNumber LIMIT 200`,
        ...[own.owner, own.accountId, shared.owner, shared.accountId],
        change,
      )
      .map(toldOf);
  }

  owed(): ToldMetadata[] {
    return this.database.all<Row>('SELECT * FROM ToldMetadata WHERE isOwed = 1').map(toldOf);
  }

  notePaid({ changeNumber }: ToldMetadata): void {
    this.database.run('UPDATE ToldMetadata SET isOwed = 0 WHERE changeNumber = ?', changeNumber);
  }
}

function toldOf({ value, recipients, ...row }: Row): ToldMetadata {
  return {
    ...row,
    value: JSON.parse(value) as MarkedValue | null,
    recipients: JSON.parse(recipients) as string[],
  };
}

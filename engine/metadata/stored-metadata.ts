import type { MetadataJSON } from '../model-json';
import type { StateFile } from '../state-file';

/**
 * Values that packages keep on messages and conversations: snooze times, schedules, reminders. No
 * mail server holds them. `owner` is the id of a message, or a Message-ID by which the conversation
 * is known: its own id can change while mail is being read.
 */
export const metadataTables = [
  `CREATE TABLE IF NOT EXISTS StoredMetadata (
    class TEXT NOT NULL,
    owner TEXT NOT NULL,
    pluginId TEXT NOT NULL,
    version INTEGER NOT NULL,
    value TEXT NOT NULL,
    expiration INTEGER,
    changedAt INTEGER NOT NULL,
    PRIMARY KEY (class, owner, pluginId)
  ) WITHOUT ROWID`,
  `CREATE INDEX IF NOT EXISTS StoredMetadataExpiration ON StoredMetadata (expiration)
    WHERE expiration IS NOT NULL`,
];

export interface MetadataOwner {
  readonly class: 'Message' | 'Thread';
  readonly owner: string;
}

/** A moment at which the client wants to hear of the value. */
export interface Expiration extends MetadataOwner {
  readonly pluginId: string;
  /** Unix seconds. */
  readonly expiration: number;
  /** Unix milliseconds. */
  readonly changedAt: number;
}

interface Row extends MetadataOwner {
  readonly pluginId: string;
  readonly version: number;
  readonly value: string;
}

/** An emptied value is kept for a while: a late save must not bring the old one back. */
const EMPTY_KEPT_FOR = 30 * 86_400_000;

export class StoredMetadata {
  /** Called when a moment to watch for may have been set. The change it belongs to is still open. */
  onExpiration: () => void = () => undefined;
  /** Most mail has none of this, and every change of a conversation asks. */
  private readonly threadOwners: Set<string>;

  constructor(private readonly state: StateFile) {
    state.run(
      "DELETE FROM StoredMetadata WHERE value IN ('null', '{}') AND changedAt < ?",
      Date.now() - EMPTY_KEPT_FOR,
    );
    const rows = state.all<{ owner: string }>(
      "SELECT DISTINCT owner FROM StoredMetadata WHERE class = 'Thread'",
    );
    this.threadOwners = new Set(rows.map(({ owner }) => owner));
  }

  get hasThreads(): boolean {
    return this.threadOwners.size > 0;
  }

  ofMessage(id: string): MetadataJSON[] {
    return this.rowsOf({ class: 'Message', owner: id }).map(metadataOf);
  }

  /** When the value was set, in Unix seconds. */
  setAt({ class: className, owner }: MetadataOwner, pluginId: string): number | undefined {
    const row = this.state.get<{ changedAt: number }>(
      'SELECT changedAt FROM StoredMetadata WHERE class = ? AND owner = ? AND pluginId = ?',
      className,
      owner,
      pluginId,
    );
    return row && Math.floor(row.changedAt / 1000);
  }

  /** `headerMessageIds`: all by which the conversation is known. */
  ofThread(headerMessageIds: readonly string[]): MetadataJSON[] {
    const byPlugin = new Map<string, Row>();
    const owners = headerMessageIds.filter(id => this.threadOwners.has(id));
    for (const row of owners.flatMap(owner => this.rowsOf({ class: 'Thread', owner }))) {
      // Two conversations with a value of their own each have turned out to be one.
      const other = byPlugin.get(row.pluginId);
      if (!other || other.version < row.version) byPlugin.set(row.pluginId, row);
    }
    return [...byPlugin.values()].map(metadataOf);
  }

  /** An older version than the stored one comes too late: it would schedule anew what was undone. */
  save(owner: MetadataOwner, { pluginId, v, value }: Omit<MetadataJSON, '__cls'>): void {
    const expiration = Number(value?.['expiration']) || null;
    const { changes } = this.state.run(
      `INSERT INTO StoredMetadata (class, owner, pluginId, version, value, expiration, changedAt)
        VALUES (?, ?, ?, ?, ?, ?, ?)
        ON CONFLICT DO UPDATE SET version = excluded.version, value = excluded.value,
          expiration = excluded.expiration, changedAt = excluded.changedAt
        WHERE excluded.version > version
          OR (excluded.version = version AND excluded.value != value)`,
      owner.class,
      owner.owner,
      pluginId,
      v,
      JSON.stringify(value ?? null),
      expiration,
      Date.now(),
    );
    if (owner.class === 'Thread') this.threadOwners.add(owner.owner);
    if (changes > 0 && expiration !== null) this.onExpiration();
  }

  forget({ class: className, owner }: MetadataOwner): void {
    this.state.run('DELETE FROM StoredMetadata WHERE class = ? AND owner = ?', className, owner);
  }

  /** Moments that have passed by the given Unix second. */
  passed(by: number): Expiration[] {
    return this.state.all<Expiration>(
      `SELECT class, owner, pluginId, expiration, changedAt FROM StoredMetadata
        WHERE expiration > 0 AND expiration <= ?`,
      by,
    );
  }

  /** The next moment after the given Unix second. */
  next(after: number): number | undefined {
    const row = this.state.get<{ next: number | null }>(
      'SELECT MIN(expiration) AS next FROM StoredMetadata WHERE expiration > ?',
      after,
    );
    return row?.next ?? undefined;
  }

  /**
   * Begins the waits anew that were set before the clock was set back: a message that can be taken back
   * for some seconds would stay for hours. Times are in Unix milliseconds.
   */
  restartWaits(now: number, longestWait: number): void {
    const rows = this.state.all<Row & Expiration>(
      'SELECT * FROM StoredMetadata WHERE expiration > ? AND changedAt > ?',
      now / 1000,
      now,
    );
    for (const row of rows) {
      const wait = row.expiration * 1000 - row.changedAt;
      if (wait > longestWait) continue;
      const { value, ...metadata } = metadataOf(row);
      const expiration = Math.ceil((now + wait) / 1000);
      this.save(row, { ...metadata, value: { ...value, expiration } });
    }
  }

  private rowsOf({ class: className, owner }: MetadataOwner): Row[] {
    return this.state.all<Row>(
      `SELECT class, owner, pluginId, version, value FROM StoredMetadata
        WHERE class = ? AND owner = ? ORDER BY pluginId`,
      className,
      owner,
    );
  }
}

function metadataOf({ pluginId, version, value }: Row): MetadataJSON {
  return {
    pluginId,
    v: version,
    value: JSON.parse(value) as MetadataJSON['value'],
    __cls: 'PluginMetadata',
  };
}

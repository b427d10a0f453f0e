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
  /** Which of the values that other devices hear of stands: the one that was decided last. */
  `CREATE TABLE IF NOT EXISTS SharedMetadata (
    owner TEXT NOT NULL,
    pluginId TEXT NOT NULL,
    decidedAt INTEGER NOT NULL,
    isTold INTEGER NOT NULL,
    PRIMARY KEY (owner, pluginId)
  ) WITHOUT ROWID`,
  /** How many milliseconds the hosted service's clock is ahead of this computer's. */
  'CREATE TABLE IF NOT EXISTS ServiceClock (one INTEGER PRIMARY KEY, ahead INTEGER NOT NULL)',
];

/** The packages whose values on conversations follow the mailbox to the person's other devices. */
export const SHARED_PACKAGES: readonly string[] = ['thread-snooze', 'send-reminders'];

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
  /** When the person decided it, if other devices know of it. */
  readonly decidedAt: number | null;
}

/** What a package keeps on a conversation, on all devices. */
export interface SharedValue {
  readonly owner: string;
  readonly pluginId: string;
  readonly value: MetadataJSON['value'];
  /** Unix milliseconds. */
  readonly decidedAt: number;
}

interface Row extends MetadataOwner, Pick<Expiration, 'pluginId' | 'decidedAt'> {
  readonly version: number;
  readonly value: string;
}

/** The service tells its time in whole seconds, and some after it was asked. */
const SAME_TIME = 5000;

const SHARED = SHARED_PACKAGES.map(name => `'${name}'`).join();

/** An emptied value is kept for a while: a late save must not bring the old one back. */
const EMPTY_KEPT_FOR = 30 * 86_400_000;

export class StoredMetadata {
  /** Called when a moment to watch for may have been set. The change it belongs to is still open. */
  onExpiration: () => void = () => undefined;
  /** Called when other devices are to hear of a value. The change it belongs to is still open. */
  onDecision: () => void = () => undefined;
  /** Most mail has none of this, and every change of a conversation asks. */
  private readonly threadOwners: Set<string>;
  /** As `ServiceClock` has it. */
  private serviceIsAhead: number;

  constructor(private readonly state: StateFile) {
    state.run(
      "DELETE FROM StoredMetadata WHERE value IN ('null', '{}') AND changedAt < ?",
      Date.now() - EMPTY_KEPT_FOR,
    );
    // Set before there was anybody to tell.
    state.run(
      `INSERT OR IGNORE INTO SharedMetadata (owner, pluginId, decidedAt, isTold)
        SELECT owner, pluginId, changedAt, 0 FROM StoredMetadata
          WHERE class = 'Thread' AND expiration > 0 AND pluginId IN (${SHARED})`,
    );
    const rows = state.all<{ owner: string }>(
      "SELECT DISTINCT owner FROM StoredMetadata WHERE class = 'Thread'",
    );
    this.threadOwners = new Set(rows.map(({ owner }) => owner));
    const clock = state.get<{ ahead: number }>('SELECT ahead FROM ServiceClock');
    this.serviceIsAhead = clock?.ahead ?? 0;
  }

  get hasThreads(): boolean {
    return this.threadOwners.size > 0;
  }

  /** Whose clock is wrong would otherwise overrule later decisions of other devices, or be overruled. */
  goBy(serviceTime: number): void {
    const difference = serviceTime - Date.now();
    const ahead = Math.abs(difference) < SAME_TIME ? 0 : difference;
    if (Math.abs(ahead - this.serviceIsAhead) < SAME_TIME) return;
    this.serviceIsAhead = ahead;
    this.state.run('INSERT OR REPLACE INTO ServiceClock (one, ahead) VALUES (1, ?)', ahead);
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
      if (!other || isLater(row, other)) byPlugin.set(row.pluginId, row);
    }
    return [...byPlugin.values()].map(metadataOf);
  }

  /** An older version than the stored one comes too late: it would schedule anew what was undone. */
  save(owner: MetadataOwner, item: Omit<MetadataJSON, '__cls'>): void {
    if (!this.write(owner, item)) return;
    const { pluginId } = item;
    if (owner.class !== 'Thread' || !SHARED_PACKAGES.includes(pluginId)) return;
    const before = this.decidedAt(owner.owner, pluginId) ?? 0;
    // What was decided after all that is known here, though another device's clock may be ahead.
    const now = Date.now() + this.serviceIsAhead;
    this.noteDecision(owner.owner, pluginId, Math.max(now, before + 1), false);
    this.onDecision();
  }

  /** Keeps what was decided on another device. The caller has seen that it is the newest. */
  saveHeard({ owner, pluginId, value, decidedAt }: SharedValue, v: number): void {
    this.write({ class: 'Thread', owner }, { pluginId, v, value });
    this.noteDecision(owner, pluginId, decidedAt, true);
  }

  /** Values of which other devices have not heard. */
  untold(): SharedValue[] {
    return this.state
      .all<Omit<SharedValue, 'value'> & { value: string }>(
        `SELECT owner, pluginId, value, decidedAt
          FROM SharedMetadata JOIN StoredMetadata USING (owner, pluginId)
          WHERE class = 'Thread' AND isTold = 0 ORDER BY decidedAt`,
      )
      .map(row => ({ ...row, value: JSON.parse(row.value) as SharedValue['value'] }));
  }

  noteTold({ owner, pluginId, decidedAt }: Omit<SharedValue, 'value'>): void {
    this.state.run(
      'UPDATE SharedMetadata SET isTold = 1 WHERE owner = ? AND pluginId = ? AND decidedAt = ?',
      owner,
      pluginId,
      decidedAt,
    );
  }

  private decidedAt(owner: string, pluginId: string): number | undefined {
    return this.state.get<{ decidedAt: number }>(
      'SELECT decidedAt FROM SharedMetadata WHERE owner = ? AND pluginId = ?',
      owner,
      pluginId,
    )?.decidedAt;
  }

  private noteDecision(owner: string, pluginId: string, decidedAt: number, isTold: boolean): void {
    this.state.run(
      `INSERT OR REPLACE INTO SharedMetadata (owner, pluginId, decidedAt, isTold)
        VALUES (?, ?, ?, ?)`,
      owner,
      pluginId,
      decidedAt,
      Number(isTold),
    );
  }

  /** Returns whether that has changed anything. */
  private write(
    owner: MetadataOwner,
    { pluginId, v, value }: Omit<MetadataJSON, '__cls'>,
  ): boolean {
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
    return changes > 0;
  }

  /** Another value has taken its place, which the conversation has under another of its Message-IDs. */
  forgetReplaced(owner: string, pluginId: string): void {
    for (const table of ['StoredMetadata', 'SharedMetadata']) {
      this.state.run(`DELETE FROM ${table} WHERE owner = ? AND pluginId = ?`, owner, pluginId);
    }
  }

  /** Two rows have turned out to be one message. What was kept on the one that stays counts more. */
  passOn(fromId: string, toId: string): void {
    this.state.run(
      "UPDATE OR IGNORE StoredMetadata SET owner = ? WHERE class = 'Message' AND owner = ?",
      toId,
      fromId,
    );
    this.forget({ class: 'Message', owner: fromId });
  }

  forget({ class: className, owner }: MetadataOwner): void {
    this.state.run('DELETE FROM StoredMetadata WHERE class = ? AND owner = ?', className, owner);
  }

  /** Moments that have passed by the given Unix second. */
  passed(by: number): Expiration[] {
    return this.state.all<Expiration>(
      `SELECT class, owner, pluginId, expiration, changedAt, decidedAt
        FROM StoredMetadata LEFT JOIN SharedMetadata USING (owner, pluginId)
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
      `SELECT class, owner, pluginId, version, value, decidedAt
        FROM StoredMetadata LEFT JOIN SharedMetadata USING (owner, pluginId)
        WHERE class = ? AND owner = ? ORDER BY pluginId`,
      className,
      owner,
    );
  }
}

function isLater(a: Row, b: Row): boolean {
  const difference = (a.decidedAt ?? 0) - (b.decidedAt ?? 0) || a.version - b.version;
  return difference > 0;
}

function metadataOf({ owner, pluginId, version, value, decidedAt }: Row): MetadataJSON {
  return {
    pluginId,
    v: version,
    value: JSON.parse(value) as MetadataJSON['value'],
    ...(decidedAt && { owner, decidedAt }),
    __cls: 'PluginMetadata',
  };
}
